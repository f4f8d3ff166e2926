#include "domain/pieces.h"

#include "core/error.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/calendar_date.h"
#include "domain/records/edls.h"
#include "domain/records/scripts.h"

#include <algorithm>

namespace vellamor::pieces
{

namespace
{

constexpr std::size_t LONGEST_TAG = 48;
constexpr std::string_view ARCHIVE_MARK = "estado-previo:";
// Tags that the program keeps for itself, which the page doesn't show (see ui/src/labels/pieces.ts).
constexpr std::string_view HIDDEN[] = {ARCHIVE_MARK, "efeméride:", "clip:"};

bool is_hidden(std::string_view tag)
{
    return std::ranges::any_of(HIDDEN, [&](std::string_view start) { return tag.starts_with(start); });
}

bool is_approved(WorkflowStatus status)
{
    return status == WorkflowStatus::APPROVED || status == WorkflowStatus::EXPORTED;
}

void remember(ContentPiece& piece, WorkflowStatus status)
{
    piece.tags = without_archive_mark(std::move(piece.tags));
    piece.tags.push_back(std::string(ARCHIVE_MARK) + std::string(to_text(status)));
}

WorkflowStatus remembered(const ContentPiece& piece)
{
    const auto mark = std::ranges::find_if(piece.tags, is_archive_mark);
    if (mark == piece.tags.end())
        return WorkflowStatus::PROPOSAL;
    const auto names = description<WorkflowStatus>.choices();
    const auto name = std::ranges::find(names, std::string_view(*mark).substr(ARCHIVE_MARK.size()));
    return name == names.end() ? WorkflowStatus::PROPOSAL : static_cast<WorkflowStatus>(name - names.begin());
}

}

bool is_publication(PieceKind kind)
{
    return IS_PUBLICATION.find(fmt::format("'{}'", to_text(kind))) != IS_PUBLICATION.npos;
}

bool is_video(PieceKind kind)
{
    using enum PieceKind;
    return kind == SHORT_VIDEO_VERTICAL || kind == LONG_VIDEO_HORIZONTAL || kind == SCREEN_TUTORIAL;
}

std::string clean_tag(std::string_view typed)
{
    std::string_view tag = text::trim(typed);
    tag.remove_prefix(std::min(tag.find_first_not_of('#'), tag.size()));
    return std::string(tag);
}

std::vector<std::string> clean_tags(const std::vector<std::string>& typed)
{
    std::vector<std::string> tags;
    for (const std::string& text : typed) {
        std::string tag = clean_tag(text);
        const bool is_known =
            std::ranges::any_of(tags, [&](const std::string& other) { return is_same_tag(tag, other); });
        if (!tag.empty() && !is_known && (is_hidden(tag) || text::length(tag) <= LONGEST_TAG))
            tags.push_back(std::move(tag));
    }
    return tags;
}

bool is_same_tag(std::string_view a, std::string_view b)
{
    const auto lower = [](char letter) {
        return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
    };
    return std::ranges::equal(a, b, {}, lower, lower);
}

bool is_archive_mark(std::string_view tag)
{
    return tag.starts_with(ARCHIVE_MARK);
}

std::vector<std::string> without_archive_mark(std::vector<std::string> tags)
{
    std::erase_if(tags, is_archive_mark);
    return tags;
}

std::string normalize_date(std::string_view text)
{
    const auto day = parse_date(text);
    if (!day)
        throw AppError::invalid_input("La fecha debe tener el formato AAAA-MM-DD.");
    return format_date(*day);
}

void check_status_change(WorkflowStatus current, WorkflowStatus wanted)
{
    if (wanted != current && is_approved(wanted))
        throw AppError(ErrorCode::REVIEW_REQUIRED,
                       "Los estados «Aprobada» y «Exportada» no se asignan a mano.")
            .with_recovery("«Aprobada» la fija tu firma en Revisión; «Exportada», una exportación validada "
                           "en Montaje.");
}

void set_status(ContentPiece& piece, WorkflowStatus wanted)
{
    if (wanted == piece.status)
        return;
    check_status_change(piece.status, wanted);
    piece.status = wanted;
    piece.tags = without_archive_mark(std::move(piece.tags));
}

void archive(ContentPiece& piece)
{
    if (piece.status == WorkflowStatus::ARCHIVED)
        return;
    remember(piece, piece.status);
    piece.status = WorkflowStatus::ARCHIVED;
}

void restore(ContentPiece& piece)
{
    if (piece.status != WorkflowStatus::ARCHIVED)
        return;
    piece.status = remembered(piece);
    piece.tags = without_archive_mark(std::move(piece.tags));
}

void end_approval(ContentPiece& piece)
{
    if (is_approved(piece.status))
        piece.status = WorkflowStatus::REVIEW;
    else if (piece.status == WorkflowStatus::ARCHIVED && is_approved(remembered(piece)))
        remember(piece, WorkflowStatus::REVIEW);
}

void mark_exported(ContentPiece& piece)
{
    // Without a signature that holds, a piece is never more than to be reviewed.
    if (piece.review_status != ReviewStatus::VERIFICADO)
        return;
    if (piece.status == WorkflowStatus::ARCHIVED)
        remember(piece, WorkflowStatus::EXPORTED);
    else
        piece.status = WorkflowStatus::EXPORTED;
}

void rename_edit_lists(AppContext& context, Transaction& transaction, const ContentPiece& piece)
{
    for (EditDecisionList& edl : store::list_by<EditDecisionList>(transaction, "piece_id", piece.id)) {
        if (edl.title == piece.title)
            continue;
        store::remember_replaced(transaction, store::kind_of<EditDecisionList>(), edl.id,
                                 store::KnownState{std::to_string(edl.revision), {}});
        edl.title = piece.title;
        edl.updated_at = now_rfc3339();
        ++edl.revision;
        store::save(context, transaction, edl);
        store::keep_version<EditDecisionList>(transaction, edl.id, "Cambio de título");
    }
}

bool remove(AppContext& context, Transaction& transaction, const std::string& id)
{
    const auto text = transaction.query_first<std::string>(
        fmt::format("SELECT script_id FROM content_pieces WHERE id = ? AND {}", IS_PUBLICATION), id);
    const bool was_there = store::remove<ContentPiece>(context, transaction, id);
    if (text &&
        !transaction.query_first<std::string>("SELECT id FROM content_pieces WHERE script_id = ?", *text))
        store::remove<Script>(context, transaction, *text);
    return was_there;
}

}
