/*
 * Turns stored sources into reference text for readers, plus one sentence on how a source was
 * checked. An export looks up the ids it was given, notes those it can't find, and has each
 * remaining source examined for critical findings that still wait for a decision. Only when none
 * waits does it write the chosen format. The numbered list runs through sort_sources first and
 * then format_vancouver, source by source. Nothing is held here between calls: sources and
 * findings live in the store.
 */
#include "evidence/references/references.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/leaving/leaving.h"
#include "domain/wording.h"
#include "evidence/labels.h"
#include "evidence/sources/checking.h"
#include "evidence/sources/texts.h"

#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// The table is matched to the enum by position alone, so a new provider needs its name at the same
// place here.
std::string_view provider_name(SourceProvider provider)
{
    constexpr std::string_view NAMES[] = {"PubMed", "Crossref", "OpenAlex", "ORCID", "entrada manual"};
    return label_of(NAMES, provider);
}

std::string_view words_for(SourceNotice notice)
{
    // Also by position: RETRACTED takes the first entry, CORRECTED the third, PREPRINT the fourth.
    // Moving an entry would put a wrong warning on a reference.
    constexpr std::string_view WORDS[] = {"RETRACTADO",
                                          "expresión de preocupación",
                                          "con corrección publicada",
                                          "preprint (sin revisión por pares)",
                                          "existe versión publicada",
                                          "RETIRADO"};
    return label_of(WORDS, notice);
}

// Family name, then one capital for each part of the given name. Hyphens part names as spaces do,
// so "José-Luis" gives "JL".
std::string author_label(const Author& author)
{
    // An organisation such as "OMS" has no given name and stands as it is, without a trailing
    // space.
    if (!author.given)
        return author.family;
    std::string initials;
    // The initial comes from the first run of letters in a part, so leading signs are passed over
    // and a part without letters adds nothing.
    for (const std::string_view name : text::split_white_space(*author.given))
        for (const std::string_view part : text::split(name, '-'))
            if (const auto letters = text::runs_of(part, text::is_letter); !letters.empty())
                initials += text::upper(text::first_characters(letters.front(), 1));
    return fmt::format("{} {}", author.family, initials);
}

std::string authors_of(const SourceRecord& source)
{
    constexpr std::size_t MOST = 6;
    std::vector<std::string> labels;
    for (const Author& author : source.authors) {
        // Tested before adding, so six authors are all printed, while a seventh is replaced by "et
        // al" and ends the loop.
        if (labels.size() == MOST) {
            labels.emplace_back("et al");
            break;
        }
        labels.push_back(author_label(author));
    }
    return fmt::format("{}", fmt::join(labels, ", "));
}

// Behind the year: ";12(3):45-67". A number without its volume tells nothing.
std::string place_in_journal(const SourceRecord& source)
{
    // An issue is printed only behind a volume, but pages stand alone: without the volume,
    // "12(3):45-67" shrinks to ":45-67".
    std::string place;
    if (source.volume)
        place += ";" + *source.volume;
    if (source.volume && source.issue)
        place += "(" + *source.issue + ")";
    if (source.pages)
        place += ":" + *source.pages;
    return place;
}

}

std::vector<SourceRecord> sort_sources(std::vector<SourceRecord> sources)
{
    // The keys are compared from left to right, the later ones only breaking ties. Sources without
    // authors come first, and a missing year counts as 0, before any real one. The id stands last,
    // so that two otherwise equal records keep the same order however they were passed in.
    std::ranges::stable_sort(sources, {}, [](const SourceRecord& source) {
        return std::tuple(source.authors.empty() ? "" : lower_without_marks(source.authors.front().family),
                          source.year.value_or(0), lower_without_marks(source.title), source.doi.value_or(""),
                          source.pmid.value_or(""), source.id);
    });
    return sources;
}

std::string format_vancouver(const SourceRecord& source)
{
    std::string reference;
    if (!source.authors.empty())
        reference += authors_of(source) + ". ";
    // Stops at the end are cut before one is added: in "Sal..." the last other character is at 2,
    // so three characters stay and "Sal." results. A title of nothing but stops gives npos, and
    // npos + 1 wraps to 0, an empty substr.
    reference += source.title.substr(0, source.title.find_last_not_of('.') + 1) + ".";
    if (source.journal)
        reference += fmt::format(" {}.", *source.journal);
    // Volume, issue and pages hang on the year, so without it they are left out too.
    if (source.year)
        reference += fmt::format(" {}{}.", *source.year, place_in_journal(source));
    if (source.doi)
        reference += fmt::format(" doi:{}.", *source.doi);
    if (source.pmid)
        reference += fmt::format(" PMID: {}.", *source.pmid);
    // The address is the last resort, for sources with neither DOI nor PMID. No stop follows it,
    // as that would read as part of the address.
    if (!source.doi && !source.pmid && !source.canonical_url.empty())
        reference += fmt::format(" Disponible en: {}", source.canonical_url);
    std::vector<std::string_view> notices;
    // Just these three reach the reader of a list. The others, such as a published correction,
    // show up in verification_note.
    for (const SourceNotice notice : source.notices)
        if (notice == SourceNotice::RETRACTED || notice == SourceNotice::PREPRINT ||
            notice == SourceNotice::WITHDRAWN)
            notices.push_back(words_for(notice));
    if (!notices.empty())
        reference += fmt::format(" [{}]", fmt::join(notices, "; "));
    return reference;
}

std::string verification_note(const SourceRecord& source)
{
    // Both tables follow the order of their enums, as label_of gets nothing but the table and the
    // value.
    constexpr std::string_view VALIDATIONS[] = {"pendiente", "existe, y su ficha concuerda", "NO ENCONTRADA",
                                                "EL IDENTIFICADOR NO COINCIDE", "no se pudo comprobar"};
    constexpr std::string_view TEXTS[] = {"sin resumen", "título y resumen",
                                          "resumen y texto aportado a mano"};
    std::string note = fmt::format("{}. Proveedor: {}",
                                   was_checked(source) ? "Consultado: " + wording::day(consulted_at(source))
                                                       : "Sin comprobar",
                                   provider_name(source.provider));
    // A source can count as checked with last_checked_at still empty. The note then gives the day,
    // but admits that a retraction would not be known.
    if (was_checked(source) && source.last_checked_at.empty())
        note += "; sin saber si está retractada";
    if (!source.confirmed_by.empty()) {
        std::vector<std::string_view> names;
        std::ranges::transform(source.confirmed_by, std::back_inserter(names), provider_name);
        note += fmt::format("; confirmado por {}", fmt::join(names, ", "));
    }
    note +=
        fmt::format(". Validación: {}. Texto disponible: {}", label_of(VALIDATIONS, source.validation_status),
                    label_of(TEXTS, source.text_availability));
    if (!source.notices.empty()) {
        std::vector<std::string_view> notices;
        std::ranges::transform(source.notices, std::back_inserter(notices), words_for);
        note += fmt::format(". Avisos: {}", fmt::join(notices, ", "));
    }
    return note + ".";
}

std::string to_vancouver(const std::vector<SourceRecord>& sources)
{
    std::vector<std::string> lines;
    for (const SourceRecord& source : sort_sources(sources))
        lines.push_back(fmt::format("{}. {}", lines.size() + 1, format_vancouver(source)));
    return fmt::format("{}", fmt::join(lines, "\n"));
}

// A list may hold any of the library, so that each source answers for itself.
static bool is_undecided(AppContext& context, const SourceRecord& source)
{
    const LeavingText text = leaving::reference(source);
    const auto scanner = context.services.find<TextScanner>();
    // Public text needs no decision, and without a TextScanner there is nothing to search with.
    // Both leave before the store is touched.
    if (text.is_public || !scanner)
        return false;
    // The search has to come before the count, which reads the findings from the store under this
    // source's id.
    leaving::search(*scanner, {.subject = {"source", source.id}, .texts = {text}});
    return count_critical_pending(store::list_by<PrivacyFinding>(context, "subject_id", source.id)) > 0;
}

ReferencesExportResult export_references(AppContext& context, const ReferencesExportArgs& args)
{
    ReferencesExportResult result;
    std::vector<SourceRecord> sources;
    for (const std::string& id : args.source_ids) {
        if (auto source = store::find<SourceRecord>(context, id))
            sources.push_back(*std::move(source));
        else
            result.missing.push_back(id);
    }
    // Counts the sources found, and is set before the check below, so it holds even when no text
    // is returned.
    result.count = static_cast<std::uint32_t>(sources.size());
    for (const SourceRecord& source : sources)
        if (is_undecided(context, source))
            result.undecided.push_back(source.id);
    // One undecided source holds back the whole text. The loop above still goes through all of
    // them, so that the caller learns every id at once.
    if (!result.undecided.empty())
        return result;
    // The sources go out in the order of the ids; to_vancouver sorts its own copy.
    switch (args.format) {
    case ReferenceFormat::RIS:
        result.text = to_ris(sources);
        break;
    case ReferenceFormat::BIBTEX:
        result.text = to_bibtex(sources);
        break;
    case ReferenceFormat::VANCOUVER:
        result.text = to_vancouver(sources);
        break;
    }
    return result;
}

}
