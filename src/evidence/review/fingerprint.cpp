/*
 * Writes out what a signature covers as one JSON text, in layers that call each other:
 * first_fingerprint is the innermost, then come the units, the interests with the left-out
 * references, and whatever else leaves. A layer with nothing to add returns the text of the one
 * below unchanged, so older signatures can be compared with the layer they were made from. Rows
 * whose order carries no meaning are sorted first.
 */
#include "evidence/review/fingerprint.h"

#include "core/json.h"
#include "core/text.h"
#include "domain/leaving/signed_form.h"
#include "domain/pieces.h"
#include "domain/publication_units.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// A publication is its script, but for the notes. One that is made part of the text is new to the signature.
std::string script_text(const ContentPiece& piece, const Script& script)
{
    return pieces::is_publication(piece.kind) ? text_without_notes(script) : plain_text(script);
}

// Which slide, item or section says what. A post is one text, which the script's says already.
std::vector<std::string> unit_rows(const ContentPiece& piece, const std::optional<Script>& script)
{
    std::vector<std::string> rows;
    // No rows means that with_more adds nothing, and the text stays that of first_fingerprint.
    if (!script || main_role(piece.kind) == UnitRole::BODY)
        return rows;
    for (const PublicationUnit& unit : read_units(piece.kind, *script)) {
        // Blanks around the words don't count, and a unit without any words gives no row, so
        // adding an empty one leaves a signature standing.
        const std::string_view heading = text::trim(unit.heading ? *unit.heading : std::string_view());
        const std::string_view words = text::trim(unit.text);
        if (!heading.empty() || !words.empty())
            rows.push_back(fmt::format("[{},{},{}]", to_json(unit.role), to_json(std::string(heading)),
                                       to_json(std::string(words))));
    }
    return rows;
}

// The links stay in the order in which the claim has them, so reordering them changes the text.
// The status is covered, the claim's findings aren't.
std::string claim_row(const Claim& claim)
{
    std::vector<std::string> links;
    for (const ClaimLink& link : claim.links)
        links.push_back(fmt::format("[{},{},{},{}]", to_json(link.source_id), link.source_version,
                                    to_json(link.relation), to_json(link.evidence_span_id)));
    return fmt::format("[{},{},{},{},[{}],{}]", to_json(claim.id), to_json(claim.text), to_json(claim.kind),
                       to_json(claim.status), fmt::join(links, ","), to_sorted_json(claim.media_time_range));
}

}

std::string first_fingerprint(const SignedContent& content)
{
    // Names every member, so one that is added to SignedContent stops this from compiling until
    // somebody decides whether it belongs here. The last three are left to the outer layers.
    const auto& [piece, script, edl, claims, piece_findings, decks, statements, has_no_references, more] =
        content;
    std::vector<std::string> claim_rows;
    std::ranges::transform(claims, std::back_inserter(claim_rows), claim_row);
    std::ranges::sort(claim_rows);
    std::vector<std::string> finding_rows;
    // Only the id and the state go in: rewording a message doesn't touch signatures, while
    // resolving or reopening a finding does.
    for (const ReviewFinding& finding : piece_findings)
        finding_rows.push_back(fmt::format("[{},{}]", to_json(finding.id), finding.resolved));
    std::string text =
        fmt::format("[{},{},{},{},{},[{}],[{}]", to_json(piece.id), to_json(piece.kind), to_json(piece.title),
                    script ? to_json(script_text(piece, *script)) : "null",
                    edl ? to_json(leaving::signed_form(*edl)) : "null", fmt::join(claim_rows, ","),
                    fmt::join(finding_rows, ","));
    // The closing bracket is still to come, so the decks go inside the array. Without decks
    // nothing is written, not even an empty list.
    if (!decks.empty()) {
        std::vector<std::string> deck_rows;
        for (const SignedDeck& deck : decks)
            deck_rows.push_back(fmt::format("[{},{}]", to_json(deck.deck_id), to_json(deck.content_hash)));
        text += fmt::format(",{{\"decks\":[{}]}}", fmt::join(deck_rows, ","));
    }
    return text + "]";
}

// Behind all that older signatures cover.
static std::string with_more(std::string text, std::string_view name, const std::vector<std::string>& rows)
{
    if (rows.empty())
        return text;
    // Takes off the closing bracket and puts it back behind the new member: "[1]" with the name
    // "units" and the row "2" becomes "[1,{"units":[2]}]". The text therefore has to end with that
    // bracket.
    text.pop_back();
    return text + fmt::format(",{{\"{}\":[{}]}}]", name, fmt::join(rows, ","));
}

std::string fingerprint_of_text(const SignedContent& content)
{
    return with_more(first_fingerprint(content), "units", unit_rows(content.piece, content.script));
}

std::string fingerprint_with_interests(const SignedContent& content)
{
    std::vector<std::string> statements;
    for (const std::string& statement : content.statements)
        statements.push_back(to_json(statement));
    std::ranges::sort(statements);
    const std::string text = with_more(fingerprint_of_text(content), "interests", statements);
    // Written only when the references are left out, so a publication that keeps them has the same
    // text as before.
    return content.has_no_references ? with_more(text, "left_out", {to_json(std::string("references"))})
                                     : text;
}

std::string content_fingerprint(const SignedContent& content)
{
    std::vector<std::string> more;
    for (const std::string& text : content.more)
        more.push_back(to_json(text));
    std::ranges::sort(more);
    return with_more(fingerprint_with_interests(content), "more", more);
}

}
