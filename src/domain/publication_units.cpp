#include "domain/publication_units.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor
{

namespace
{

void add_missing(std::vector<std::string>& ids, const std::vector<std::string>& others)
{
    for (const std::string& id : others)
        if (std::ranges::find(ids, id) == ids.end())
            ids.push_back(id);
}

// What a scene says, without the notes.
std::vector<const ScriptBlock*> spoken(const Scene& scene)
{
    std::vector<const ScriptBlock*> blocks;
    for (const ScriptBlock& block : scene.blocks)
        if (block.kind != ScriptBlockKind::NOTE)
            blocks.push_back(&block);
    return blocks;
}

PublicationUnit read_body(const Script& script)
{
    std::vector<std::string_view> texts;
    std::vector<const ScriptBlock*> blocks;
    for (const Scene& scene : script.scenes)
        std::ranges::copy(spoken(scene), std::back_inserter(blocks));
    PublicationUnit body = empty_unit(blocks.empty() ? script.id : blocks.front()->id, UnitRole::BODY);
    for (const ScriptBlock* block : blocks) {
        if (blocks.size() == 1 || !text::trim(block->text).empty())
            texts.push_back(block->text);
        add_missing(body.source_ids, block->source_ids);
    }
    body.text = text::join(texts, "\n\n");
    return body;
}

UnitRole role_of(PieceKind kind, const std::vector<const ScriptBlock*>& scene)
{
    if (kind == PieceKind::NEWSLETTER && scene.size() == 1) {
        if (scene[0]->kind == ScriptBlockKind::HOOK)
            return UnitRole::SUBJECT;
        if (scene[0]->kind == ScriptBlockKind::CONTEXT)
            return UnitRole::PREHEADER;
    }
    return main_role(kind);
}

}

UnitRole main_role(PieceKind kind)
{
    switch (kind) {
    case PieceKind::THREAD:
        return UnitRole::ITEM;
    case PieceKind::CAROUSEL:
        return UnitRole::SLIDE;
    case PieceKind::NEWSLETTER:
    case PieceKind::RESEARCH_SUMMARY:
        return UnitRole::SECTION;
    default:
        return UnitRole::BODY;
    }
}

bool has_heading(UnitRole role)
{
    return role == UnitRole::SLIDE || role == UnitRole::SECTION;
}

PublicationUnit empty_unit(std::string id, UnitRole role)
{
    return {.id = std::move(id),
            .role = role,
            .heading = has_heading(role) ? std::optional<std::string>("") : std::nullopt};
}

Units read_units(PieceKind kind, const Script& script)
{
    const UnitRole usual = main_role(kind);
    if (usual == UnitRole::BODY)
        return {read_body(script)};
    Units units;
    for (const Scene& scene : script.scenes) {
        const auto blocks = spoken(scene);
        const bool has_title =
            has_heading(usual) && blocks.size() > 1 && blocks[0]->kind == ScriptBlockKind::HOOK;
        for (std::size_t index = has_title ? 1 : 0; index < blocks.size(); ++index) {
            PublicationUnit unit = empty_unit(blocks[index]->id, role_of(kind, blocks));
            unit.text = blocks[index]->text;
            unit.source_ids = blocks[index]->source_ids;
            if (has_title && index == 1) {
                unit.heading = blocks[0]->text;
                add_missing(unit.source_ids, blocks[0]->source_ids);
            }
            units.push_back(std::move(unit));
        }
    }
    // The same one each time, until something is written there.
    if (units.empty())
        units.push_back(empty_unit(script.id, usual));
    return units;
}

}
