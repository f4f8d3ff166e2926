/*
 * Carries out what the page's editor asks of a publication: saving its text and settings, changing
 * its network, linking a deck, keeping a version or going back to one. Each of those runs as a
 * callback of change(), while add_references works inside a transaction that its caller has
 * already begun. An open publication has three parts, piece, script and meta, which are stored by
 * separate calls, so a callback has to store those it has changed. Text goes through save_text,
 * and what changes the published wording also reopens the review.
 */
#include "editorial/publications/editing.h"

#include "core/context.h"
#include "core/day.h"
#include "core/store/history.h"
#include "core/text.h"
#include "domain/merge.h"
#include "editorial/publications/creation.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/resting_sources.h"
#include "editorial/publications/storage.h"
#include "editorial/publications/units.h"
#include "editorial/scripts/scripts.h"
#include "editorial/scripts/versions.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// A missing, empty or blank date means that nothing is planned, so it clears the day stored
// before. Anything else must pass is_day once trimmed, or the save is refused.
std::optional<std::string> scheduled_day(const std::optional<std::string>& asked)
{
    const std::string day(text::trim(asked.value_or("")));
    if (day.empty())
        return std::nullopt;
    if (!is_day(day))
        throw AppError::invalid_input("La fecha prevista debe tener el formato AAAA-MM-DD.");
    return day;
}

// One that is longer already, as the text of a talk can be, keeps its length.
std::string kept_brief(const std::string& brief, const std::string& last)
{
    // With 5,000 characters stored, a new brief is cut at 20,000. With 25,000 stored, one of
    // 30,000 is cut at 25,000. The limit follows the stored brief, so once a long one is saved
    // shorter, the room shrinks with it, down to 20,000.
    constexpr std::size_t MOST_CHARACTERS = 20'000;
    return std::string(text::first_characters(brief, std::max(MOST_CHARACTERS, text::length(last))));
}

// The stored publication in the shape of a save request, so that with_newer_changes can set it
// beside the author's request field by field. A setting added to PublicationSaveArgs has to be
// filled in here too.
PublicationSaveArgs as_it_is(const Publication& publication)
{
    return {.piece_id = publication.piece.id,
            .title = publication.piece.title,
            .audience = publication.audience,
            .line_id = publication.line_id,
            .platform = publication.rules.platform,
            .length_goal = publication.length_goal,
            .brief = publication.brief,
            .include_references = publication.include_references,
            .include_coi = publication.include_coi,
            .number_units = publication.number_units,
            .scheduled_for = publication.piece.scheduled_for,
            .units = publication.units,
            .before = {}};
}

// Whoever wrote on an older text takes nothing back that others have written since. What can't be put
// together stays as a version.
PublicationSaveArgs with_newer_changes(Transaction& transaction, const StoredPublication& publication,
                                       const PublicationSaveArgs& mine)
{
    // Without the earlier state there is nothing to tell the author's changes from other people's,
    // so the request is taken whole.
    if (!mine.before)
        return mine;
    const PieceKind kind = publication.piece.kind;
    // Only what somebody has changed differs then.
    const auto tidy = [&](PublicationSaveArgs args) {
        // The three states get the same title rule and the same unit check, under the stored kind,
        // before they are compared. Otherwise a title filled in for one and left empty in another
        // would look like a change.
        args.title = publication_title(args.title, kind);
        args.units = checked_units(kind, std::move(args.units));
        args.before.reset();
        return args;
    };
    // The order matters: first the common starting point, then the author's state, then what is
    // stored now.
    return join_changes(transaction, store::kind_of<Script>(), publication.script.id,
                        std::optional(tidy(from_value<PublicationSaveArgs>(*mine.before))), tidy(mine),
                        tidy(as_it_is(view(transaction, publication))));
}

// Opens a publication, lets it be changed and answers with it, all in one transaction.
template <class Change>
Publication change(AppContext& context, const std::string& piece_id, const Change& change)
{
    // The callback works on the same object that the answer is built from, so the answer shows its
    // changes. Nothing is stored here: a change that the callback doesn't store would be in the
    // answer but not in the database.
    return context.database.write([&](Transaction& transaction) {
        StoredPublication publication = open_publication(context, transaction, piece_id);
        change(transaction, publication);
        return view(transaction, publication);
    });
}

// Needs the piece in its new state, so callers set its title and kind first. Aligning comes before
// saving, so that what it does to the script is stored with it. The script is then replaced by the
// one that save_script returns.
void save_text(AppContext& context, Transaction& transaction, StoredPublication& publication)
{
    align_script(publication);
    publication.script = save_script(context, transaction, std::move(publication.script));
}

}

Publication save_publication(AppContext& context, const PublicationSaveArgs& wanted)
{
    return change(context, wanted.piece_id, [&](Transaction& transaction, StoredPublication& publication) {
        // These are references into the publication, so what is set through them is also what
        // save_text sees.
        auto& [piece, script, meta] = publication;
        require_editable(piece);
        const PublicationSaveArgs args = with_newer_changes(transaction, publication, wanted);
        const Units units = checked_units(piece.kind, args.units);
        // Compares the old units with the new ones, so it has to run before write_units puts the
        // new ones into the script.
        settle_resting_sources(transaction, script.id, units_of(publication), units);
        const std::string last = to_json(piece);
        // Whoever takes back another network takes back all that came with it.
        const auto network = is_post(piece.kind) ? post_for(args.platform.value_or("")) : std::nullopt;
        // Only a post can move by its platform. Where post_for names no kind, the piece keeps the
        // one it has.
        const bool is_elsewhere = network && network != piece.kind;
        piece.kind = network.value_or(piece.kind);

        // The kind is settled above, because an empty title is named after the kind given here.
        std::string title = publication_title(args.title, piece.kind);
        // Title, units and network are what a review covers here. A new audience, date or brief
        // leaves it standing. The script still holds the old units at this point, which the
        // comparison relies on.
        if (title != piece.title || units_differ(units_of(publication), units) || is_elsewhere)
            reopen_review(piece);
        piece.title = std::move(title);
        piece.audience = args.audience;
        piece.scheduled_for = scheduled_day(args.scheduled_for);
        if (to_json(piece) != last)
            store_piece(context, transaction, piece);

        // A line deleted in the meantime is dropped instead of being kept as an id that leads
        // nowhere.
        script.line_id = known_line(transaction, args.line_id);
        write_units(piece.kind, script, units);
        save_text(context, transaction, publication);

        // Looked up for the kind as it is now, after a possible move. A platform that doesn't
        // belong to it is passed over without an error, and the stored one stays.
        const auto platforms = kind_platforms(piece.kind);
        if (args.platform && std::ranges::find(platforms, *args.platform) != platforms.end())
            meta.platform = *args.platform;
        meta.length_goal = args.length_goal;
        meta.brief = kept_brief(args.brief, meta.brief);
        meta.include_references = args.include_references;
        meta.include_coi = args.include_coi;
        meta.number_units = args.number_units;
        store_meta(transaction, meta);
    });
}

Publication set_publication_kind(AppContext& context, const PublicationKindArgs& args)
{
    return change(context, args.piece_id, [&](Transaction& transaction, StoredPublication& publication) {
        auto& [piece, script, meta] = publication;
        require_editable(piece);
        if (!is_post(piece.kind) || !is_post(args.kind))
            throw AppError::invalid_input(
                "Solo se puede cambiar de red un post. Para otro formato, crea una variante.")
                .with_recovery(
                    "Usa «Variante» para adaptar el texto a un hilo, una newsletter o un carrusel.");
        // Choosing the network it already has stores nothing and leaves the review as it was.
        if (piece.kind == args.kind)
            return;
        piece.kind = args.kind;
        reopen_review(piece);
        store_piece(context, transaction, piece);
        save_text(context, transaction, publication);
        // The old platform belongs to the old kind, so the first one of the new kind takes its
        // place. The list must not be empty.
        meta.platform = kind_platforms(args.kind).front();
        store_meta(transaction, meta);
    });
}

void add_references(AppContext& context, Transaction& transaction, const std::string& piece_id,
                    const std::vector<NewReference>& references)
{
    StoredPublication publication = open_publication(context, transaction, piece_id);
    require_editable(publication.piece);
    Units units = units_of(publication);
    for (const auto& [source_id, block_ids] : references) {
        const auto rests_on_it = [&](const PublicationUnit& unit) {
            return std::ranges::find(block_ids, unit.id) != block_ids.end();
        };
        // A source whose blocks are not found in the text is cited in the first unit that isn't a
        // mail line, so a newsletter's subject doesn't carry it. If there are only mail lines, no
        // unit cites it.
        const auto first = std::ranges::find_if_not(units, is_mail_line);
        if (std::ranges::none_of(units, rests_on_it) && first != units.end())
            cite(*first, source_id);
        for (PublicationUnit& unit : units)
            if (rests_on_it(unit))
                cite(unit, source_id);
        wake_source(transaction, publication.script.id, source_id);
    }
    // The references were gathered in one copy of the units, so the text is written and the review
    // reopened once, however many there are.
    write_units(publication.piece.kind, publication.script, units);
    reopen_review(publication.piece);
    store_piece(context, transaction, publication.piece);
    save_text(context, transaction, publication);
}

Publication set_publication_deck(AppContext& context, const PublicationDeckArgs& args)
{
    return change(context, args.piece_id, [&](Transaction& transaction, StoredPublication& publication) {
        if (publication.piece.kind != PieceKind::CAROUSEL)
            throw AppError::invalid_input("Solo el texto de un carrusel se convierte en mazo de Láminas.");
        const std::string deck(text::trim(args.deck_id.value_or("")));
        // A blank id unlinks the deck.
        publication.meta.deck_id = deck.empty() ? std::nullopt : std::optional(deck);
        store_meta(transaction, publication.meta);
        // The others hear of the piece only.
        store_piece(context, transaction, publication.piece);
    });
}

Publication keep_publication_version(AppContext& context, const PublicationSnapshotArgs& args)
{
    return change(context, args.piece_id, [&](Transaction& transaction, StoredPublication& publication) {
        publication.script = snapshot(context, transaction, publication.script.id, args.summary);
    });
}

Publication restore_publication(AppContext& context, const PublicationRestoreArgs& args)
{
    return change(context, args.piece_id, [&](Transaction& transaction, StoredPublication& publication) {
        auto& [piece, script, meta] = publication;
        require_editable(piece);
        // Only the script goes back. Title, audience and settings stay as they are now, and the
        // old text then passes through save_text to be aligned with the present piece.
        script = restore_version(context, transaction, script.id, args.version);
        reopen_review(piece);
        store_piece(context, transaction, piece);
        save_text(context, transaction, publication);
    });
}

}
