#include "evidence/sources/declared.h"

#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "evidence/guardian/watches.h"
#include "evidence/services/lookup.h"
#include "evidence/sources/library.h"
#include "evidence/sources/rules.h"

namespace vellamor::evidence
{

namespace
{

using identifiers::SourceIdentifier;

std::optional<std::string> trimmed(const std::optional<std::string>& text)
{
    const std::string_view content = text::trim(text ? std::string_view(*text) : "");
    return content.empty() ? std::nullopt : std::optional(std::string(content));
}

SourceRecord manual_source(const ManualSourceArgs& args)
{
    SourceRecord source = new_source(SourceProvider::MANUAL);
    source.title = text::trim(args.title);
    for (const std::string& name : args.authors) {
        if (text::trim(name).empty())
            continue;
        const std::size_t comma = name.find(',');
        source.authors.push_back(
            {.family = std::string(text::trim(std::string_view(name).substr(0, comma))),
             .given = comma == name.npos ? std::nullopt : trimmed(name.substr(comma + 1))});
    }
    if (trimmed(args.journal))
        source.journal = args.journal;
    source.year = args.year;
    source.canonical_url = trimmed(args.url).value_or("");
    source.evidence_type = args.evidence_type.value_or(EvidenceType::UNKNOWN);
    source.validation_status = SourceValidationStatus::PENDING;
    source.validation_level = ValidationLevel::NONE;
    return source;
}

// What the services say to a title with that identifier.
struct Verdict {
    SourceValidationStatus status{};
    std::string note;
    Lookup lookup;
};

Verdict check(Requests& requests, const std::string& title, const SourceIdentifier& identifier,
              const JobHandle& job)
{
    using enum SourceValidationStatus;
    Lookup lookup = find_work(requests, identifiers_of(identifier), job);
    if (lookup.is_unknown())
        return {NOT_FOUND, fmt::format("Ningún proveedor oficial conoce el {}.", identifier.label()), {}};
    if (!lookup.work)
        return {
            UNREACHABLE,
            fmt::format("No se ha podido comprobar el {} ({}).", identifier.label(), lookup.failure->message),
            {}};
    if (!is_title_of(title, *lookup.work))
        return {MISMATCH,
                fmt::format("El {} existe, pero corresponde a otro artículo: «{}».", identifier.label(),
                            lookup.work->title),
                std::move(lookup)};
    return {VALIDATED,
            "El identificador existe y el título concuerda: se ha guardado el registro del proveedor.",
            std::move(lookup)};
}

void write_declared_meta(Transaction& transaction, const SourceRecord& source,
                         const std::optional<std::string>& resolved_title, const std::string& note,
                         const std::optional<std::string>& identifier)
{
    transaction.insert_or_update("evidence_source_meta",
                                 {{"source_id", Json(source.id)},
                                  {"declared_title", Json(source.title)},
                                  {"resolved_title", resolved_title ? Json(*resolved_title) : Json()},
                                  {"validation_note", Json(note)},
                                  {"declared_identifier", identifier ? Json(*identifier) : Json()},
                                  {"updated_at", Json(now_rfc3339())}},
                                 "source_id");
}

// A reference that no service confirms stays as it was typed.
SourceRecord keep_declared(AppContext& context, Transaction& transaction, SourceRecord source,
                           const Verdict& verdict, const SourceIdentifier& identifier)
{
    using enum identifiers::Kind;
    source.validation_status = verdict.status;
    if (source.canonical_url.empty() && identifier.kind == DOI)
        source.canonical_url = identifiers::doi_address(identifier.text);
    if (source.canonical_url.empty() && identifier.kind == PMID)
        source.canonical_url = identifiers::pmid_address(identifier.text);
    store::save(context, transaction, source);
    write_declared_meta(transaction, source,
                        verdict.lookup.work ? std::optional(verdict.lookup.work->title) : std::nullopt,
                        verdict.note, identifier.text);
    return source;
}

// As people write it: "www.seen.es/guia.pdf".
std::optional<std::string> web_address(const std::optional<std::string>& typed)
{
    auto text = trimmed(typed);
    if (!text)
        return text;
    if (text->find("://") == text->npos && text->find('.') != text->npos)
        text->insert(0, "https://");
    const auto address = url::parse(*text);
    if (!address || (address->scheme != "http" && address->scheme != "https"))
        throw AppError::invalid_input("La URL de la referencia no es válida.");
    return text;
}

}

DeclaredSourceOutcome add_declared(Requests& requests, ManualSourceArgs args)
{
    AppContext& context = requests.context;
    if (text::trim(args.title).empty())
        throw AppError::invalid_input("La referencia necesita al menos un título.");
    args.url = web_address(args.url);
    const auto typed = trimmed(args.identifier);
    const auto identifier = typed ? identifiers::normalize_identifier(*typed) : std::nullopt;
    if (typed && !identifier)
        throw AppError::invalid_input("El identificador declarado no es un DOI ni un PMID.");

    SourceRecord source = manual_source(args);
    if (!identifier) {
        context.database.write([&](Transaction& transaction) {
            store::save(context, transaction, source);
            write_declared_meta(
                transaction, source, {},
                "Referencia manual sin identificador: no se puede comprobar contra un proveedor.", {});
        });
        return {source, SourceValidationStatus::PENDING, "Guardada como referencia manual no verificada."};
    }
    Verdict verdict = check(requests, args.title, *identifier, {});
    const SourceRecord kept = context.database.write([&](Transaction& transaction) {
        return verdict.status == SourceValidationStatus::VALIDATED
                   ? keep(context, transaction, *verdict.lookup.work,
                          {.told = verdict.lookup.told,
                           .is_complete = !verdict.lookup.failure,
                           .is_notice_unknown = !verdict.lookup.silent.empty()})
                   : keep_declared(context, transaction, source, verdict, *identifier);
    });
    return {kept, verdict.status, verdict.note};
}

std::optional<SourceIdentifier> declared_identifier(Queries& database, const std::string& id)
{
    const auto text =
        database.query_first<std::string>("SELECT declared_identifier FROM evidence_source_meta "
                                          "WHERE source_id = ? AND declared_identifier IS NOT NULL",
                                          id);
    return text ? identifiers::normalize_identifier(*text) : std::nullopt;
}

std::optional<DeclaredAgain> check_declared_again(Requests& requests, const SourceRecord& declared,
                                                  const SourceIdentifier& identifier, const JobHandle& job)
{
    AppContext& context = requests.context;
    const Verdict verdict = check(requests, declared.title, identifier, job);
    if (verdict.status == SourceValidationStatus::UNREACHABLE)
        return std::nullopt;
    return context.database.write([&](Transaction& transaction) -> DeclaredAgain {
        if (verdict.status == SourceValidationStatus::VALIDATED) {
            const SourceRecord source = keep(context, transaction, *verdict.lookup.work,
                                             {.told = verdict.lookup.told,
                                              .is_notice_unknown = !verdict.lookup.silent.empty(),
                                              .source_id = declared.id});
            // When it was linked, there was nothing yet to watch it by.
            if (count_claims(transaction, source.id) > 0)
                ensure_source_watch(context, transaction, source);
            return {source, verdict.lookup.silent};
        }
        auto source = store::get<SourceRecord>(transaction, declared.id);
        source.version += source.validation_status == verdict.status ? 0 : 1;
        source.last_checked_at = now_rfc3339();
        return {keep_declared(context, transaction, std::move(source), verdict, identifier), {}};
    });
}

SourceMeta source_meta(Queries& database, const std::string& id)
{
    return database
        .query_first<SourceMeta>(
            "SELECT declared_title, resolved_title, validation_note, fulltext IS NOT NULL "
            "AS has_fulltext, fulltext_origin, fulltext_license, fulltext_added_at FROM "
            "evidence_source_meta WHERE source_id = ?",
            id)
        .value_or(SourceMeta());
}

SourceRecord set_fulltext(AppContext& context, const FulltextSetArgs& args)
{
    constexpr std::size_t SHORTEST = 200;
    return context.database.write([&](Transaction& transaction) {
        return store::update<SourceRecord>(context, transaction, args.source_id, [&](SourceRecord& source) {
            const std::string text(text::trim(args.text));
            const std::string origin(text::trim(args.origin));
            if (text::length(text) < SHORTEST)
                throw AppError::invalid_input("El texto es demasiado corto para ser el artículo completo.")
                    .with_recovery("Pega el texto completo al que tienes acceso legítimo.");
            if (origin.empty())
                throw AppError::invalid_input(
                    "Indica de dónde procede el texto (p. ej. «PMC, CC BY 4.0» o «copia institucional»).");
            const auto license = trimmed(args.license);
            const Json now(now_rfc3339());
            transaction.insert_or_update("evidence_source_meta",
                                         {{"source_id", Json(source.id)},
                                          {"fulltext", Json(text)},
                                          {"fulltext_origin", Json(origin)},
                                          {"fulltext_license", license ? Json(*license) : Json()},
                                          {"fulltext_added_at", now},
                                          {"updated_at", now}},
                                         "source_id");
            source.text_availability = TextAvailability::FULL_TEXT;
            ++source.version;
        });
    });
}

SourceRecord clear_fulltext(AppContext& context, const std::string& id)
{
    return context.database.write([&](Transaction& transaction) {
        return store::update<SourceRecord>(context, transaction, id, [&](SourceRecord& source) {
            transaction.execute("UPDATE evidence_source_meta SET fulltext = NULL, fulltext_origin = NULL, "
                                "fulltext_license = NULL, fulltext_added_at = NULL, updated_at = ? WHERE "
                                "source_id = ?",
                                now_rfc3339(), id);
            source.text_availability =
                source.abstract_text ? TextAvailability::ABSTRACT : TextAvailability::METADATA_ONLY;
            ++source.version;
        });
    });
}

}
