/*
 * Applies one action to a list of projects or pieces and reports, id by id, what was refused and
 * why. The request is checked once and boiled down to a Change, which then goes to each record in
 * a write of its own. A refusal therefore skips just that id, and what was saved before it stays.
 */
#include "library/archive/batch.h"

#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/pieces.h"
#include "domain/records/projects.h"

#include <algorithm>

namespace vellamor::library
{

namespace
{

constexpr std::size_t MOST_ITEMS = 500;

// What is to be done, once the request has been checked.
struct Change {
    BatchAction action{};
    std::string tag;
    WorkflowStatus status{};
};

Change checked(const BatchArgs& args)
{
    if (args.ids.size() > MOST_ITEMS)
        throw AppError::invalid_input("Selecciona como máximo 500 elementos por lote.");
    // The PROPOSAL fallback never reaches a record, since SET_STATUS without a status is refused
    // below.
    const Change change = {.action = args.action,
                           .tag = pieces::clean_tag(args.tag.value_or("")),
                           .status = args.status.value_or(WorkflowStatus::PROPOSAL)};
    const bool needs_tag = args.action == BatchAction::ADD_TAG || args.action == BatchAction::REMOVE_TAG;
    // The tag is judged after cleaning, so one that cleans down to nothing counts as missing.
    // Archive marks are refused too, whether to add or to remove.
    if (needs_tag && (change.tag.empty() || pieces::is_archive_mark(change.tag)))
        throw AppError::invalid_input("Indica la etiqueta.");
    if (args.action == BatchAction::SET_STATUS && !args.status)
        throw AppError::invalid_input("Indica el estado.");
    return change;
}

void change_tags(std::vector<std::string>& tags, const Change& change)
{
    const auto is_it = [&](const std::string& tag) { return pieces::is_same_tag(tag, change.tag); };
    if (change.action == BatchAction::REMOVE_TAG)
        std::erase_if(tags, is_it);
    else if (std::ranges::none_of(tags, is_it))
        tags.push_back(change.tag);
}

void apply(Project& project, const Change& change)
{
    switch (change.action) {
    case BatchAction::ARCHIVE:
    case BatchAction::RESTORE:
        project.archived = change.action == BatchAction::ARCHIVE;
        break;
    case BatchAction::SET_STATUS:
        pieces::check_status_change(project.status, change.status);
        project.status = change.status;
        break;
    // Only the two tag actions are left here. A new BatchAction would end up in change_tags and
    // add its tag, unless it gets a case of its own.
    default:
        change_tags(project.tags, change);
    }
}

void apply(ContentPiece& piece, const Change& change)
{
    switch (change.action) {
    case BatchAction::ARCHIVE:
        pieces::archive(piece);
        break;
    case BatchAction::RESTORE:
        pieces::restore(piece);
        break;
    case BatchAction::SET_STATUS:
        pieces::set_status(piece, change.status);
        break;
    default:
        change_tags(piece.tags, change);
    }
}

template <Record T>
void change_one(AppContext& context, const std::string& id, const Change& change)
{
    context.database.write([&](Transaction& transaction) {
        T record = store::get<T>(transaction, id);
        // Compared as JSON before and after, so a project given twice to ARCHIVE is changed once
        // and skipped the second time. The throw comes before the save, so that no version is kept
        // for nothing.
        const std::string before = to_json(record);
        apply(record, change);
        if (to_json(record) == before)
            throw AppError::invalid_input("Sin cambios");
        store::save(context, transaction, record);
        store::keep_version<T>(transaction, id, "Acción por lote");
    });
}

}

BatchResult change_many(AppContext& context, const BatchArgs& args)
{
    const Change change = checked(args);
    BatchResult result;
    for (const std::string& id : args.ids)
        try {
            // An unknown entity is refused inside the loop, so each id comes back as skipped and
            // the call itself does not fail.
            if (args.entity == "project")
                change_one<Project>(context, id, change);
            else if (args.entity == "piece")
                change_one<ContentPiece>(context, id, change);
            else
                throw AppError::invalid_input("Tipo de elemento no admitido en acciones por lote.");
            ++result.changed;
        } catch (const std::exception& refusal) {
            result.skipped.push_back({id, to_app_error(refusal).message});
        }
    return result;
}

}
