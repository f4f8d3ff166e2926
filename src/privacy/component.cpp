#include "privacy/component.h"

#include "core/id.h"
#include "core/platform.h"
#include "core/process/tools.h"
#include "core/settings.h"
#include "privacy/edit_texts.h"
#include "privacy/findings.h"
#include "privacy/methods.h"
#include "privacy/pictures/export_scans.h"

namespace vellamor::privacy
{

namespace
{

// Made once for each installation. With another, no decision of earlier scans would be recognised.
std::string fingerprint_salt(AppContext& context)
{
    static const std::string key = "privacy.fingerprint_salt";
    return context.database.write([](Transaction& transaction) {
        auto salt = settings::get_or_default<std::string>(transaction, key, "");
        if (salt.size() < 32) {
            salt = random_hex(32);
            settings::set(transaction, key, salt);
        }
        return salt;
    });
}

// Whatever the program itself puts into a text as the author's name.
std::vector<std::string> own_names(AppContext& context)
{
    return context.database.query<std::string>("SELECT display_name FROM identities WHERE display_name <> '' "
                                               "UNION SELECT data ->> 'full_name' FROM brand_profiles WHERE "
                                               "json_valid(data) AND data ->> 'full_name' <> '' "
                                               "UNION SELECT data ->> 'public_name' FROM brand_kits WHERE "
                                               "json_valid(data) AND data ->> 'public_name' <> ''");
}

Capability picture_reading()
{
    Capability capability{.id = "ocr.local", .label = "OCR local de fotogramas"};
    const auto tesseract = find_tool("tesseract");
    if (!tesseract) {
        capability.availability = Availability::MISSING_REQUIREMENT;
        capability.note =
            "No se ha encontrado Tesseract. Instálalo (con el idioma «spa») para analizar texto en "
            "pantalla; mientras tanto, revisa los fotogramas a mano.";
        return capability;
    }
    capability.implementation = *tesseract;
    if (std::ranges::count(tesseract_languages(), "spa") > 0) {
        capability.availability = Availability::AVAILABLE;
        capability.note = "OCR local con Tesseract (español e inglés) sobre fotogramas muestreados. Es "
                          "preventivo: no detecta todo y exige revisión humana.";
    } else {
        capability.availability = Availability::DEGRADED;
        capability.note =
            "Tesseract está instalado sin el idioma español («spa»): el reconocimiento de tildes y "
            "eñes será peor.";
    }
    return capability;
}

std::vector<Capability> capabilities()
{
    return {
        picture_reading(),
        {
            .id = "privacy.detector",
            .label = "Detector local de datos personales",
            .availability = Availability::AVAILABLE,
            .note = "Reglas en español e inglés (DNI/NIE, teléfonos, correos, direcciones, "
                    "nombres por contexto, fechas, historia clínica, tarjeta sanitaria, combinaciones). No "
                    "garantiza el anonimato.",
            .implementation = "regex + heurísticas",
        },
        {
            .id = "privacy.ner",
            .label = "Reconocimiento de nombres con modelo local",
            .availability = Availability::UNSUPPORTED,
            .note = "Esta versión no incluye un modelo local de reconocimiento de entidades: los nombres se "
                    "detectan por contexto y léxico, y pueden pasarse por alto.",
            .implementation = {},
        },
    };
}

}

void register_component(AppContext& context, Router& router)
{
    const auto memory = std::make_shared<ResolutionMemory>("", std::vector<RememberedDecision>());
    context.with_stored_data([&context, memory] {
        memory->replace(fingerprint_salt(context),
                        context.database.query<RememberedDecision>(
                            "SELECT fingerprint, scope, resolution FROM privacy_memory "
                            "WHERE resolution IN ('DISMISSED_FALSE_POSITIVE', 'ACCEPTED_RISK')"));
    });
    const auto scanner = std::make_shared<Scanner>(memory, [&context] { return own_names(context); });
    const auto search = std::make_shared<TextSearch>(context, scanner);
    context.services.provide<TextScanner>(search);
    const auto reader = std::make_shared<PictureReader>(context, scanner);
    context.services.provide<ScreenTextReader>(reader);
    platform::register_capabilities(context, capabilities);
    context.with_stored_data([&context] { clean_up_findings(context); });
    context.with_stored_data([&context] { close_interrupted_scans(context); });
    watch_edit_texts(context, search);
    register_methods(context, router, search, memory, reader, scanner);
}

}
