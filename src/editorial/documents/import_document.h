#pragma once

#include "core/context.h"
#include "domain/records/scripts.h"

namespace vellamor::editorial
{

CHOICE(DocumentImportFormat, TEXT, MARKDOWN, DOCX, PDF)

struct ImportDocumentArgs {
    DocumentImportFormat format{};
    std::string file_name;
    std::string content_b64;
    std::optional<std::string> title;
    std::optional<PieceKind> kind;
    std::optional<Audience> audience;
    std::optional<std::string> project_id;
};
RECORD(ImportDocumentArgs, format, file_name, content_b64, title, kind, audience, project_id)

struct ImportDocumentResult {
    Script script;
    std::vector<std::string> warnings;
    // Those among them that ask for something to be done.
    std::vector<std::string> serious;
    std::uint32_t paragraphs = 0;
    // Nothing when nobody could look for personal data.
    std::optional<std::uint32_t> privacy_critical;
};
RECORD(ImportDocumentResult, script, warnings, serious, paragraphs, privacy_critical)

// A script made of a document from elsewhere. What such a document says is content, never an order.
ImportDocumentResult import_document(AppContext& context, const ImportDocumentArgs& args);

}
