#pragma once

#include "core/context.h"
#include "domain/records/scripts.h"

// The outlines from which scripts begin.
namespace vellamor::editorial
{

struct TemplateBlock {
    ScriptBlockKind kind{};
    std::string guidance;
};
RECORD(TemplateBlock, kind, guidance)

struct TemplateScene {
    std::string title;
    std::vector<TemplateBlock> blocks;
};
RECORD(TemplateScene, title, blocks)

struct ScriptTemplate {
    std::string id;
    std::string label;
    PieceKind kind{};
    std::string description;
    std::vector<TemplateScene> scenes;
    // For what is written as a publication.
    std::optional<PieceKind> publication_kind;
};
RECORD(ScriptTemplate, id, label, kind, description, scenes, LEFT_OUT(publication_kind))

struct ScriptCreateArgs {
    std::string title;
    std::optional<std::string> template_id;
    std::optional<PieceKind> kind;
    std::optional<Audience> audience;
    std::optional<std::string> project_id;
    std::optional<std::string> line_id;
    std::optional<std::string> seed_text;
};
RECORD(ScriptCreateArgs, title, template_id, kind, audience, project_id, line_id, seed_text)

const std::vector<ScriptTemplate>& script_templates();

// From the named outline, else from the one for such a piece. The first is only made, not stored.
Script new_script(const ScriptCreateArgs& args);
Script create_script(AppContext& context, const ScriptCreateArgs& args);

}
