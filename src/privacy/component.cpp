#include "privacy/component.h"

#include "core/id.h"
#include "core/platform.h"
#include "core/process/tools.h"
#include "core/settings.h"
#include "privacy/edit_texts.h"
#include "privacy/findings.h"
#include "privacy/methods.h"
#include "privacy/outside_questions.h"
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
    Capability capability{.id = "ocr.local", .label = "Lectura del texto de las imágenes"};
    const auto tesseract = find_tool("tesseract");
    if (!tesseract) {
        capability.availability = Availability::MISSING_REQUIREMENT;
        capability.note = "Falta el programa que lee el texto de las imágenes: instala Tesseract, con el "
                          "idioma español («spa»). Mientras tanto, revisa las imágenes a mano.";
        return capability;
    }
    capability.implementation = *tesseract;
    if (std::ranges::count(tesseract_languages(), "spa") > 0) {
        capability.availability = Availability::AVAILABLE;
        capability.note = "Busca datos de pacientes en el texto que se ve en el vídeo, en español e inglés, "
                          "en una imagen cada cierto tiempo. No lo encuentra todo: revísalo tú también.";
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
            .label = "Detector de datos personales",
            .availability = Availability::AVAILABLE,
            .note = "Busca en español e inglés nombres, DNI y NIE, teléfonos, correos, direcciones, fechas y "
                    "números de historia clínica o de tarjeta sanitaria. No garantiza el anonimato.",
            .implementation = "regex + heurísticas",
        },
        {
            .id = "privacy.ner",
            .label = "Reconocimiento de cualquier nombre",
            .availability = Availability::UNSUPPORTED,
            .note = "Los nombres se reconocen por lo que los rodea y por una lista de nombres "
                    "frecuentes, y alguno puede pasarse por alto.",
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
    const auto reader = std::make_shared<PictureReader>(context, scanner);
    const auto pictures = std::make_shared<StillPictures>(context, reader, scanner);
    const auto search = std::make_shared<TextSearch>(context, scanner, pictures);
    context.services.provide<TextScanner>(search);
    context.services.provide<PictureSearch>(pictures);
    context.services.provide<ScreenTextReader>(reader);
    platform::register_capabilities(context, capabilities);
    context.with_stored_data([&context] { clean_up_findings(context); });
    context.with_stored_data([&context] { close_interrupted_scans(context); });
    watch_edit_texts(context, search);
    watch_outside_questions(context, router, scanner);
    register_methods(context, router, search, memory, reader, scanner);
}

}
