/*
 * Turns a publication into text that can leave the studio, and stores the file that the page makes
 * of it. Both ways look at the publication afresh, refuse it while its gate has blocking points,
 * and build the same PublicationExport from it. export_publication hands out that text with a
 * fingerprint, and save_export computes the fingerprint again to make sure that the file still
 * matches. A text without a valid signature, or with reasons to stay a draft, goes out marked as
 * one. Markdown has two forms, one for newsletters and one for the other kinds.
 */
#include "editorial/publications/export.h"

#include "core/audit.h"
#include "core/base64.h"
#include "core/hash.h"
#include "core/text.h"
#include "domain/pieces.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/scripts.h"
#include "editorial/documents/script_export.h"
#include "editorial/language/audiences.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/review.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view DRAFT_MARK = "-BORRADOR";
// closing_paragraph knows the added parts by these beginnings, so they must match how the closing
// blocks start, down to the blank after the colon below.
constexpr std::string_view REFERENCES = "Referencias:";
constexpr std::string_view CONFLICTS = "Conflictos de intereses: ";
// What the first lines of a newsletter are called. The page's Word files know them too.
constexpr std::string_view SUBJECT_LABEL = "Asunto";
constexpr std::string_view PREHEADER_LABEL = "Preencabezado";

// Approval alone is not enough: a signed text with a draft-only reason still counts as a draft.
bool is_draft(const PublicationGate& gate)
{
    return !gate.human_approved || !gate.draft_only_reasons.empty();
}

// The reasons are joined with blanks in front of the advice, so each has to read as a sentence of
// its own.
void require_unblocked(const PublicationGate& gate)
{
    if (gate.blocking.empty())
        return;
    throw AppError(ErrorCode::REVIEW_REQUIRED,
                   "No se puede exportar ni copiar: hay puntos bloqueantes sin resolver.")
        .with_detail(fmt::format("{} motivo(s)", gate.blocking.size()))
        .with_recovery(fmt::format("{} Resuélvelos en la pestaña Revisión y vuelve a intentarlo.",
                                   fmt::join(gate.blocking, " ")));
}

// Without the two blanks, whoever renders it makes one line of several.
std::string paragraph(std::string_view text)
{
    std::string written;
    for (std::size_t place = 0; place < text.size(); ++place) {
        // Only a single line break between two characters of text gets the two blanks. "a\nb\n\nc"
        // becomes "a  \nb\n\nc": the first break gets them, while the pair that already parts two
        // paragraphs stays as it is.
        const bool ends_line = text[place] == '\n' && place > 0 && text[place - 1] != '\n' &&
                               place + 1 < text.size() && text[place + 1] != '\n';
        written += ends_line ? "  \n" : std::string(1, text[place]);
    }
    // The empty line keeps this paragraph apart from whatever is appended next.
    return written + "\n\n";
}

// What was added to the text has headings of its own, where it begins.
std::string closing_paragraph(std::string_view text)
{
    if (text.starts_with(REFERENCES)) {
        text.remove_prefix(REFERENCES.size());
        // When nothing follows the heading, the search finds no place and the minimum takes the
        // whole rest, which leaves an empty text. "Referencias:\n1. X" gives the heading "##
        // Referencias" and then "1. X".
        text.remove_prefix(std::min(text.find_first_not_of("\r\n"), text.size()));
        return paragraph("## Referencias") + paragraph(text);
    }
    if (text.starts_with(CONFLICTS))
        return paragraph("## Conflictos de intereses") + paragraph(text.substr(CONFLICTS.size()));
    return paragraph(text);
}

std::string trimmed_end(std::string document)
{
    // In a document of nothing but white space the search gives npos, and npos + 1 is 0, so it is
    // erased whole and a single line break remains.
    document.erase(document.find_last_not_of("\n \t\r") + 1);
    return document + "\n";
}

constexpr std::string_view DRAFT_NOTE = "> BORRADOR DE TRABAJO: sin firma de revisión vigente.";

// It is sent as it stands: under its subject, with no headings but those that the author wrote.
std::string newsletter(const PublicationExport& text)
{
    // The text of the first block with that label, or an empty one when there is none. An empty
    // line and a missing one are thus treated alike below.
    const auto line = [&](std::string_view label) {
        const auto found = std::ranges::find(text.items, label, &MeasuredBlock::label);
        return found == text.items.end() ? std::string() : std::string(text::trim(found->text));
    };
    const std::string subject = line(SUBJECT_LABEL);
    const std::string preheader = line(PREHEADER_LABEL);
    // Without a subject the publication's title stands at the top.
    std::string document = paragraph("# " + (subject.empty() ? text.title : subject));
    if (!preheader.empty())
        document += paragraph(fmt::format("_{}_", preheader));
    if (text.draft)
        document += paragraph(DRAFT_NOTE);
    for (const MeasuredBlock& block : text.items) {
        // Both are already at the top, so they are not repeated in the body.
        if (block.label == SUBJECT_LABEL || block.label == PREHEADER_LABEL)
            continue;
        if (block.heading)
            document += paragraph("## " + *block.heading);
        // A block may have a heading and no text yet; then the heading stands alone.
        if (!text::trim(block.text).empty())
            document += block.kind == MeasuredBlockKind::CLOSING ? closing_paragraph(block.text)
                                                                 : paragraph(block.text);
    }
    return trimmed_end(std::move(document));
}

std::string markdown(const PublicationExport& text, bool has_labels)
{
    std::string document = paragraph("# " + text.title);
    document +=
        paragraph(fmt::format("_{} · {} · {}_", text.kind_label, text.platform_label, text.audience_label));
    if (text.draft)
        document += paragraph(DRAFT_NOTE);
    for (const MeasuredBlock& block : text.items) {
        // What was added at the end brings its own headings, so it gets no label.
        if (block.kind == MeasuredBlockKind::CLOSING) {
            document += closing_paragraph(block.text);
            continue;
        }
        // Labels are for kinds made of several units. A block with a heading becomes "## label —
        // heading", and one without becomes "## label".
        if (has_labels)
            document += paragraph(fmt::format("## {}{}{}", block.label, block.heading ? " — " : "",
                                              block.heading.value_or("")));
        if (!text::trim(block.text).empty())
            document += paragraph(block.text);
    }
    return trimmed_end(std::move(document));
}

std::string known_extension(std::string_view asked)
{
    // " .DOCX " is trimmed, loses its dot and is lowered to "docx". An empty request, or one of
    // dots alone, ends up empty and is refused with the other unknown ones.
    std::string_view extension = text::trim(asked);
    extension.remove_prefix(std::min(extension.find_first_not_of('.'), extension.size()));
    std::string known = text::lower(extension);
    if (known != "md" && known != "txt" && known != "docx")
        throw AppError::invalid_input("Las publicaciones se exportan como .txt, .md o .docx.");
    return known;
}

// " (LinkedIn)-BORRADOR", behind the title: one script becomes several texts of the same name.
std::string file_mark(const Publication& publication, bool draft)
{
    const PublicationRules& rules = publication.rules;
    // A title that already ends with a dash and the kind's label would name the kind twice, so the
    // brackets are left out.
    const bool is_told = publication.piece.title.ends_with("— " + rules.kind_label);
    return fmt::format("{}{}", is_told ? "" : fmt::format(" ({})", short_kind_label(rules.kind)),
                       draft ? DRAFT_MARK : "");
}

PublicationExport text_of(const LookedAt& seen)
{
    const auto& [publication, check, gate] = seen;
    std::vector<MeasuredBlock> published = check.items;
    std::vector<std::string> replies;
    // Where a single text can't carry its references inside, the closing blocks become replies and
    // are left out of the publishable text. A body and a list of references then give the body as
    // publishable and the list as one reply. The items below still hold both.
    if (const PublicationRules& rules = publication.rules; !rules.multi_unit && !rules.references_inline) {
        for (const MeasuredBlock& block : published)
            if (block.kind == MeasuredBlockKind::CLOSING)
                replies.push_back(block.text);
        std::erase_if(published,
                      [](const MeasuredBlock& block) { return block.kind == MeasuredBlockKind::CLOSING; });
    }
    PublicationExport text{.title = publication.piece.title,
                           .kind_label = publication.rules.kind_label,
                           .platform_label = publication.rules.platform_label,
                           .audience_label = std::string(audience_name(publication.audience)),
                           .publishable = measured_text(published),
                           .replies = std::move(replies),
                           .items = check.items,
                           .references = check.references,
                           .coi_statements = check.coi_statements,
                           .draft = is_draft(gate),
                           .draft_reasons = gate.draft_only_reasons};
    // Taken while file_name, content and the fingerprint itself are still empty, so it doesn't
    // depend on the format, and save_export gets the same value without building a file. Filling
    // one of them earlier would make the two differ. The draft state is part of it, so a signature
    // given in between changes it too.
    text.fingerprint = sha256(to_json(text));
    return text;
}

}

PublicationExport export_publication(AppContext& context, const PublicationExportArgs& args)
{
    const LookedAt seen = look_at(context, args.piece_id);
    const auto& [publication, check, gate] = seen;
    // Runs before the checks below, so keep_text is also called for an export that is then
    // refused.
    context.database.write([&](Transaction& transaction) {
        reopen_as(context, transaction, publication);
        scripts::keep_text(transaction, publication.script_id, "Preparado para salir");
    });
    // A heading alone is enough to count as text. A publication with no items at all is empty too.
    if (std::ranges::all_of(check.items, [](const MeasuredBlock& block) {
            return !block.heading && text::trim(block.text).empty();
        }))
        throw AppError::invalid_input("La publicación está vacía.")
            .with_recovery("Escribe el texto antes de exportarla.");
    require_unblocked(gate);
    const bool is_markdown = args.format == PublicationExportFormat::MARKDOWN;
    PublicationExport text = text_of(seen);
    text.file_name =
        projects::file_name(text.title, file_mark(publication, text.draft) + (is_markdown ? ".md" : ".txt"));
    // The plain file holds the closing blocks as well, even where the publishable text leaves them
    // to the replies.
    if (!is_markdown)
        text.content = fmt::format("{}\n", measured_text(text.items));
    else if (publication.rules.kind == PieceKind::NEWSLETTER)
        text.content = newsletter(text);
    else
        text.content = markdown(text, publication.rules.multi_unit);
    return text;
}

PublicationExportSaved save_export(AppContext& context, const PublicationExportSaveArgs& args)
{
    const std::string content = decode_content(args.content_b64);
    const std::string extension = known_extension(args.extension);
    const LookedAt seen = look_at(context, args.piece_id);
    // Checked again, as new blocking points may have come up since the page got the text.
    require_unblocked(seen.gate);
    // The page took its time to make the file. What it says now may be signed, but not what it said then.
    if (args.fingerprint != text_of(seen).fingerprint)
        throw changed_meanwhile();
    const bool draft = is_draft(seen.gate);
    const ContentPiece& piece = seen.publication.piece;
    // The piece may have moved to another project since it was last saved.
    context.database.write([&](Transaction& transaction) {
        // save_export_file is given the script's id and not the piece, so the aligned script has
        // to be stored before it is called.
        StoredPublication publication = reopen_as(context, transaction, seen.publication);
        store_alignment(context, transaction, publication);
    });
    // Written between the two transactions, so that the new status and the audit entry are
    // recorded only once the file has been saved.
    const auto path =
        save_export_file(context, seen.publication.script_id, fmt::format("{}.{}", piece.title, extension),
                         content, file_mark(seen.publication, draft));
    context.database.write([&](Transaction& transaction) {
        // A draft leaves the status alone. For a signed text the piece is read anew, because the
        // one looked at is older than the transaction above. If marking it changes nothing, as it
        // may when it is exported again, the piece isn't stored.
        if (!draft) {
            ContentPiece exported = store::get<ContentPiece>(transaction, piece.id);
            const WorkflowStatus last = exported.status;
            pieces::mark_exported(exported);
            if (exported.status != last)
                store_piece(context, transaction, exported, "Estado: EXPORTED");
        }
        // Drafts are recorded too, and told apart by their flag. The size is that of the decoded
        // file.
        audit::record(transaction, {.kind = AuditKind::EXPORT_COMPLETED,
                                    .project_id = piece.project_id,
                                    .subject = "piece:" + piece.id,
                                    .detail = {{"module", "publicaciones"},
                                               {"format", extension},
                                               {"draft", draft},
                                               {"bytes", content.size()}}});
    });
    return {path.string(), draft};
}

}
