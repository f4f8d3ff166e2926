/*
 * Keeps the areas that the user's searches are built from. The areas themselves are part of the
 * brand profile; their MeSH status and search term lie in library_focus_area_meta under the area's
 * id. Saving checks the input first, then changes the profile, the meta row and the search
 * strategies in one transaction, and returns a view read back from it. Deleting takes an area out
 * of the profile and removes what hangs on it, which resetting does for all areas. area_views
 * joins the parts for whoever reads them.
 */
#include "library/areas/areas.h"

#include "core/development.h"
#include "core/id.h"
#include "core/pattern.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/profiles.h"
#include "domain/services/outside_questions.h"
#include "domain/strategies.h"
#include "library/areas/headings.h"
#include "library/matching.h"

#include <fmt/ranges.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <set>

namespace vellamor::library
{

namespace
{

// This 160 and the 200 of the occupation are also written out in their error messages, so number
// and text have to change together.
constexpr std::size_t LONGEST_LABEL = 160;
constexpr std::size_t MOST_TERMS = 8;
constexpr std::size_t MOST_AREAS = 30;
constexpr std::size_t MOST_KEYWORDS = 12;
constexpr std::size_t LONGEST_KEYWORD = 120;
constexpr std::size_t LONGEST_OCCUPATION = 200;

// The row for what the profile doesn't hold about an area. Its mesh_status isn't the last word:
// status_of weighs it against the area's terms.
struct AreaMeta {
    std::string area_id;
    MeshStatus mesh_status{};
    std::optional<std::string> search_term;
    std::string updated_at;
};
RECORD(AreaMeta, area_id, mesh_status, search_term, updated_at)

std::string checked_label(std::string_view typed)
{
    std::string label = single_blanks(typed);
    if (label.empty())
        throw AppError::invalid_input("El área necesita un nombre.");
    // Measured on the cleaned label, so blanks that were dropped don't count.
    if (text::length(label) > LONGEST_LABEL)
        throw AppError::invalid_input("El nombre del área es demasiado largo (máximo 160 caracteres).");
    return label;
}

// Blank and repeated entries go before the count: nine of which two are the same leave eight, and
// those pass.
std::vector<std::string> checked_uis(const std::vector<std::string>& chosen)
{
    std::vector<std::string> uis;
    for (const std::string& one : chosen)
        if (std::string ui(text::trim(one)); !ui.empty() && std::ranges::find(uis, ui) == uis.end())
            uis.push_back(std::move(ui));
    if (uis.size() > MOST_TERMS)
        throw AppError::invalid_input(fmt::format(
            "Un área admite como máximo {} descriptores MeSH: elige los más representativos.", MOST_TERMS));
    return uis;
}

// Keeps the order and the first spelling: «Asma», «asma», «EPOC» become «Asma», «EPOC». Keywords
// that are too long or beyond the twelfth are dropped without an error, unlike surplus MeSH
// descriptors, which checked_uis refuses.
std::vector<std::string> clean_keywords(const std::vector<std::string>& typed)
{
    std::vector<std::string> keywords;
    std::set<std::string> known;
    for (const std::string& one : typed)
        if (std::string keyword = single_blanks(one); keywords.size() < MOST_KEYWORDS && !keyword.empty() &&
                                                      text::length(keyword) <= LONGEST_KEYWORD &&
                                                      known.insert(lower_words(keyword)).second)
            keywords.push_back(std::move(keyword));
    return keywords;
}

// Each is looked for as one phrase, so that a query written in there would find nothing.
void refuse_operators(const std::vector<std::string>& keywords)
{
    // Built once, on the first call. The \b ask for whole words, so «ANDROGEN» passes and «asma
    // AND EPOC» doesn't.
    static const Pattern operators(R"( \b (?: AND | OR | NOT ) \b | ["()\[\]] )");
    for (const std::string& keyword : keywords)
        if (operators.occurs_in(keyword))
            throw AppError::invalid_input(
                fmt::format("«{}» no se puede buscar: cada palabra clave se busca como una sola frase, sin "
                            "comillas, paréntesis ni AND, OR o NOT.",
                            keyword))
                .with_recovery("Separa con comas lo que quieras buscar. Una consulta propia se escribe en "
                               "Novedades › Estrategias.");
}

// Terms settle the status whatever the row says. Without them a stored KEYWORDS_ONLY is the one
// value that counts, so a stored CONFIRMED whose terms are gone turns into PENDING.
MeshStatus status_of(const FocusArea& area, const std::optional<AreaMeta>& meta)
{
    if (!area.mesh_terms.empty())
        return MeshStatus::CONFIRMED;
    return meta && meta->mesh_status == MeshStatus::KEYWORDS_ONLY ? MeshStatus::KEYWORDS_ONLY
                                                                  : MeshStatus::PENDING;
}

std::vector<AreaView> area_views(AppContext& context, Queries& database, const std::vector<FocusArea>& areas)
{
    // The terms of all areas are gathered first, so that one lookup serves them all instead of one
    // for each area.
    std::vector<MeshTerm> terms;
    for (const FocusArea& area : areas)
        terms.insert(terms.end(), area.mesh_terms.begin(), area.mesh_terms.end());
    std::map<std::string, MeshDescriptor> known;
    // The key is still intact here: std::move is a mere cast, and the assignment that empties the
    // descriptor runs after both sides are evaluated.
    for (MeshDescriptor& descriptor : known_descriptors(database, terms))
        known[descriptor.ui] = std::move(descriptor);
    std::map<std::string, std::optional<AreaMeta>> metas;
    for (AreaMeta& meta : database.query<AreaMeta>("SELECT * FROM library_focus_area_meta"))
        metas[meta.area_id] = std::move(meta);

    std::vector<AreaView> views;
    RulesByArea rules;
    for (const FocusArea& area : areas) {
        // For an area without a row, the subscript adds an empty optional, which status_of takes
        // as no row. The reference stays valid, since a std::map doesn't move its elements.
        const std::optional<AreaMeta>& meta = metas[area.id];
        AreaView view = {.area = area,
                         .mesh_status = status_of(area, meta),
                         .search_term = meta ? meta->search_term : std::nullopt};
        // A term whose descriptor isn't stored stays in the area but gets no details.
        for (const MeshTerm& term : area.mesh_terms)
            if (const auto found = known.find(term.ui); found != known.end())
                view.mesh_details.push_back(found->second);
        // Has to come before the view is moved into the list, as it reads the view's details.
        rules[area.id] = rule_strategies(area, view.mesh_details);
        views.push_back(std::move(view));
    }
    std::map<std::string, std::vector<StrategyView>> strategies = strategy_views(context, database, rules);
    // An area for which no strategies came back gets an empty list from the subscript.
    for (AreaView& view : views)
        view.strategies = std::move(strategies[view.area.id]);
    return views;
}

// The area's old terms stay as they are; a new one has to come from the thesaurus.
std::vector<MeshTerm> chosen_terms(Transaction& transaction, const std::vector<MeshTerm>& old_terms,
                                   const std::vector<std::string>& uis)
{
    std::vector<MeshTerm> terms;
    for (const std::string& ui : uis)
        terms.push_back({.ui = ui});
    const auto known = known_descriptors(transaction, terms);
    for (MeshTerm& term : terms) {
        const auto old = std::ranges::find(old_terms, term.ui, &MeshTerm::ui);
        const auto descriptor = std::ranges::find(known, term.ui, &MeshDescriptor::ui);
        // The old term is tried first, so it keeps its stored name and date even if the thesaurus
        // entry has changed since. A new area has no old terms, and each of its descriptors has to
        // be among the known ones.
        if (old != old_terms.end())
            term = *old;
        else if (descriptor != known.end())
            term = {descriptor->ui, descriptor->name, descriptor->retrieved_at};
        else
            throw AppError::invalid_input(
                fmt::format("El descriptor {} no procede de una consulta a la NLM hecha desde esta "
                            "instalación.",
                            term.ui))
                .with_recovery("Busca el área en el tesauro MeSH y elige entre los descriptores que "
                               "devuelve.");
    }
    return terms;
}

// The place of the area in the profile, which a new one gets now.
FocusArea& place_for(BrandProfile& profile, const std::optional<std::string>& id, const std::string& label)
{
    auto& areas = profile.focus_areas;
    // Without an id this is the end of the list, and the last line then adds an area instead of
    // using it.
    const auto stored = id ? std::ranges::find(areas, *id, &FocusArea::id) : areas.end();
    if (id && stored == areas.end())
        throw AppError::not_found("área de divulgación");
    // Applies to new areas alone: with 30 stored, a 31st is refused, but each of the 30 can still
    // be edited.
    if (!id && areas.size() >= MOST_AREAS)
        throw AppError::invalid_input(
            fmt::format("Hay un máximo de {} áreas. Elimina alguna antes de añadir otra.", MOST_AREAS));
    // An empty id differs from every string, so a new area is compared with all of them. An
    // existing one skips itself and can change the capitals of its own name.
    for (const FocusArea& other : areas)
        if (other.id != id && lower_words(other.label) == lower_words(label))
            throw AppError::conflict(fmt::format("Ya tienes un área llamada «{}».", label));
    // Adding comes after all the checks, so a refused area leaves no blank entry. The reference
    // holds until the list next grows or shrinks.
    return id ? *stored : areas.emplace_back();
}

void save_meta(Transaction& transaction, const FocusArea& area, bool had_terms, const FocusAreaSaveArgs& args)
{
    const auto before =
        transaction.query_first<AreaMeta>("SELECT * FROM library_focus_area_meta WHERE area_id = ?", area.id);
    // If the area had terms until now, the earlier row is passed over. Otherwise a KEYWORDS_ONLY
    // stored before those terms would return when the last one is removed, though nobody had
    // decided that now.
    AreaMeta meta = {.area_id = area.id,
                     .mesh_status = status_of(area, had_terms ? std::nullopt : before),
                     .search_term = single_blanks(args.search_term.value_or("")),
                     .updated_at = area.updated_at};
    // Reviewed without a choice means that keywords are enough. With terms present the flag
    // changes nothing.
    if (area.mesh_terms.empty() && args.mesh_reviewed)
        meta.mesh_status = MeshStatus::KEYWORDS_ONLY;
    // A missing and a blank search term are treated alike: the stored one stays, or the column
    // becomes NULL if there was none.
    if (meta.search_term->empty())
        meta.search_term = before ? before->search_term : std::nullopt;
    transaction.insert_or_update("library_focus_area_meta", meta, "area_id");
}

// Leaves the profile alone, so callers take the area out of it themselves in the same transaction.
// The empty rules passed on stand for an area that has none left.
void remove_belongings(AppContext& context, Transaction& transaction, const std::string& area_id)
{
    follow_rules(context, transaction, area_id, {});
    transaction.execute("DELETE FROM novelty_hits WHERE focus_area_id = ?", area_id);
    transaction.execute("DELETE FROM library_focus_area_meta WHERE area_id = ?", area_id);
}

}

AreasState areas_state(AppContext& context)
{
    const BrandProfile profile = profiles::current(context);
    // The context also serves as the database here, so these reads don't share one transaction.
    return {.occupation = profile.occupation,
            .onboarding_completed_at = profile.onboarding_completed_at,
            .areas = area_views(context, context, profile.focus_areas),
            .offline_mode = context.egress.is_offline()};
}

AreaView save_area(AppContext& context, const FocusAreaSaveArgs& args)
{
    const std::string label = checked_label(args.label);
    const std::vector<std::string> uis = checked_uis(args.mesh_uis);
    const std::vector<std::string> keywords = clean_keywords(args.keywords);
    refuse_operators(keywords);
    // A label alone is enough, as long as sanitize_term leaves something of it to search for.
    if (uis.empty() && keywords.empty() && strategies::sanitize_term(label).empty())
        throw AppError::invalid_input("No hay nada que buscar para esta área.")
            .with_recovery("Escribe una palabra clave o elige un descriptor MeSH.");
    // Its searches are sent again and again, and nobody is asked then.
    require_question_allowed(context, fmt::format("{}\n{}", label, fmt::join(args.keywords, "\n")));
    return context.database.write([&](Transaction& transaction) {
        // Copied out of the callback, because the area there is a reference into a profile that
        // belongs to the update.
        FocusArea saved;
        bool had_terms = false;
        profiles::update(context, transaction, [&](BrandProfile& profile) {
            FocusArea& area = place_for(profile, args.id, label);
            // Has to be read before the terms are replaced further down; save_meta can't find it
            // out afterwards.
            had_terms = !area.mesh_terms.empty();
            area.updated_at = now_rfc3339();
            // The label decides about the kind when the area is created. A later renaming doesn't
            // guess again.
            if (!args.id) {
                area.id = new_id();
                area.kind = match_specialty(label) ? FocusAreaKind::SPECIALTY : FocusAreaKind::TOPIC;
                area.created_at = area.updated_at;
            }
            area.label = label;
            // A kind that was sent wins over both the guessed and the stored one.
            area.kind = args.kind.value_or(area.kind);
            // The present terms go in as the old ones and are replaced when the call returns. An
            // unknown descriptor throws and undoes the whole save.
            area.mesh_terms = chosen_terms(transaction, area.mesh_terms, uis);
            area.keywords = keywords;
            area.include_guidelines = args.include_guidelines;
            // A missing audience keeps the stored one, whereas terms, keywords and guidelines are
            // replaced by what was sent.
            area.audience = args.audience ? args.audience : area.audience;
            saved = area;
        });
        save_meta(transaction, saved, had_terms, args);
        // Comes before the view is built, so that the view shows the strategies that follow from
        // the new terms and keywords.
        follow_rules(context, transaction, saved.id,
                     rule_strategies(saved, known_descriptors(transaction, saved.mesh_terms)));
        return std::move(area_views(context, transaction, {saved}).front());
    });
}

bool delete_area(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        const auto is_it = [&](const FocusArea& area) { return area.id == args.id; };
        // An unknown id returns here, without an update of the profile that would change nothing.
        if (std::ranges::none_of(profiles::current(transaction).focus_areas, is_it))
            return false;
        profiles::update(context, transaction,
                         [&](BrandProfile& profile) { std::erase_if(profile.focus_areas, is_it); });
        remove_belongings(context, transaction, args.id);
        return true;
    });
}

AreasState set_occupation(AppContext& context, const OccupationArgs& args)
{
    // May be empty, unlike a label: that clears the occupation.
    const std::string occupation = single_blanks(args.occupation);
    if (text::length(occupation) > LONGEST_OCCUPATION)
        throw AppError::invalid_input("Descríbelo en menos de 200 caracteres; podrás ampliarlo en Perfil.");
    context.database.write([&](Transaction& transaction) {
        // The same text again causes no update of the profile.
        if (profiles::current(transaction).occupation != occupation)
            profiles::update(context, transaction,
                             [&](BrandProfile& profile) { profile.occupation = occupation; });
    });
    return areas_state(context);
}

AreasState complete_onboarding(AppContext& context, const OnboardingCompleteArgs& args)
{
    context.database.write([&](Transaction& transaction) {
        // The first date stays: a second call writes nothing and logs nothing, but still gets the
        // current state.
        if (profiles::current(transaction).onboarding_completed_at)
            return;
        profiles::update(context, transaction,
                         [](BrandProfile& profile) { profile.onboarding_completed_at = now_rfc3339(); });
        transaction.after_commit(
            [skipped = args.skipped] { spdlog::info("bienvenida vista, saltada: {}", skipped); });
    });
    return areas_state(context);
}

bool reset_areas(AppContext& context)
{
    // Stands before the transaction, since nothing below asks again before the tables are emptied.
    require_development(context);
    context.database.write([&](Transaction& transaction) {
        profiles::update(context, transaction, [&](BrandProfile& profile) {
            // Has to run before the list is cleared, because it needs the ids.
            for (const FocusArea& area : profile.focus_areas)
                remove_belongings(context, transaction, area.id);
            profile.focus_areas.clear();
            profile.occupation.clear();
            profile.onboarding_completed_at.reset();
        });
        // Empties the tables whole, so rows whose area is no longer in the profile go too. A table
        // name can't be bound as a parameter, hence the fixed names put into the text.
        for (const std::string_view table : {"library_mesh_descriptors", "library_focus_area_meta",
                                             "novelty_strategy_state", "novelty_hits"})
            transaction.execute(fmt::format("DELETE FROM {}", table));
    });
    return true;
}

}
