#include "editorial/documents/methods.h"

#include "core/base64.h"
#include "core/platform.h"
#include "core/process/tools.h"
#include "core/store/store.h"
#include "editorial/documents/import_document.h"
#include "editorial/documents/import_pdf.h"
#include "editorial/documents/references.h"
#include "editorial/documents/script_export.h"

namespace vellamor::editorial
{

namespace
{

struct ScriptExportArgs {
    std::string id;
    ScriptExportFormat format{};
};
RECORD(ScriptExportArgs, id, format)

struct ScriptExportSaveArgs {
    std::string script_id;
    std::string file_name;
    std::string content_b64;
};
RECORD(ScriptExportSaveArgs, script_id, file_name, content_b64)

std::vector<Capability> capabilities()
{
    const auto reader = find_tool("pdftotext");
    return {
        {
            .id = "editorial.import.pdf",
            .label = "Importar texto de PDF",
            .availability = reader ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
            .note = reader ? "Lee el texto del documento en este equipo. Las páginas escaneadas no se leen."
                           : "Falta el programa que lee los PDF: instala Poppler. Mientras tanto, pega el "
                             "texto o usa un documento de Word.",
            .implementation = reader ? std::optional(reader->string()) : std::nullopt,
        },
        {
            .id = "editorial.import.docx",
            .label = "Importar texto de Word",
            .availability = Availability::AVAILABLE,
            .note = "Lee el texto y los títulos en este equipo. No se ejecuta nada de lo que contenga el "
                    "documento.",
            .implementation = "libzip + pugixml",
        },
    };
}

}

void register_document_methods(AppContext& context, Router& router)
{
    remove_abandoned_pdfs(context);
    platform::register_capabilities(context, capabilities);
    router.add("editorial.import_document", import_document);
    router.add("editorial.script_export", [](AppContext& context, const ScriptExportArgs& args) {
        const Script script = store::get<Script>(context.database, args.id);
        return export_text(script, cited_sources(context.database, script), args.format);
    });
    router.add("editorial.export_save", [](AppContext& context, const ScriptExportSaveArgs& args) {
        return save_export_file(context, args.script_id, args.file_name, decode_content(args.content_b64))
            .string();
    });
}

}
