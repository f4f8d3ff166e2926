#include "editorial/component.h"

#include "core/context.h"
#include "core/platform.h"
#include "core/process/tools.h"
#include "editorial/documents/import_document.h"
#include "editorial/documents/import_pdf.h"
#include "editorial/documents/script_export.h"
#include "editorial/language/conflicts.h"
#include "editorial/language/openings.h"
#include "editorial/language/text_analysis.h"
#include "editorial/publications/methods.h"
#include "editorial/scripts/comments.h"
#include "editorial/scripts/scripts.h"
#include "editorial/scripts/templates.h"
#include "editorial/scripts/transcript_scripts.h"
#include "editorial/scripts/versions.h"

namespace vellamor::editorial
{

namespace
{

std::vector<Capability> capabilities()
{
    const auto reader = find_tool("pdftotext");
    return {
        {
            .id = "editorial.import.pdf",
            .label = "Importar texto de PDF",
            .availability = reader ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note =
                reader
                    ? "Extracción local con pdftotext (Poppler). Solo texto: sin OCR de páginas escaneadas."
                    : "Falta la herramienta local pdftotext (paquete Poppler). Instálala para importar PDF; "
                      "mientras tanto, pega el texto o usa DOCX/Markdown.",
            .implementation = reader ? std::optional(reader->string()) : std::nullopt,
        },
        {
            .id = "editorial.import.docx",
            .label = "Importar texto de DOCX",
            .availability = Availability::AVAILABLE,
            .note =
                "Lectura local del documento (texto y títulos). No se ejecutan macros ni se cargan recursos "
                "externos.",
            .implementation = "libzip + pugixml",
        },
    };
}

}

void register_component(AppContext& context, Router& router)
{
    remove_abandoned_pdfs(context);
    platform::register_capabilities(context, capabilities);
    register_templates(router);
    register_scripts(router);
    register_versions(router);
    register_comments(router);
    register_script_export(router);
    register_transcript_scripts(router);
    register_text_analysis(router);
    register_openings(router);
    register_conflicts(router);
    register_import_document(router);
    register_publications(router);
}

}
