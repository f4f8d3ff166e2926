#pragma once

#include "editorial/publications/measuring.h"

namespace vellamor::editorial
{

CHOICE(PublicationExportFormat, TEXT, MARKDOWN)

struct PublicationExportArgs {
    std::string piece_id;
    PublicationExportFormat format{};
};
RECORD(PublicationExportArgs, piece_id, format)

struct PublicationExport {
    std::string title;
    std::string kind_label;
    std::string platform_label;
    std::string audience_label;
    std::string file_name;
    // The file, and the text to be published. What belongs into an answer to it stands apart, in parts that
    // fit.
    std::string content;
    std::string publishable;
    std::vector<std::string> replies;
    std::vector<MeasuredBlock> items;
    std::vector<std::string> references;
    std::vector<std::string> coi_statements;
    bool draft = true;
    std::vector<std::string> draft_reasons;
    // Of all that it says. Whoever makes a file of it hands this back.
    std::string fingerprint;
};
RECORD(PublicationExport, title, kind_label, platform_label, audience_label, file_name, content, publishable,
       replies, items, references, coi_statements, draft, draft_reasons, fingerprint)

struct PublicationExportSaveArgs {
    std::string piece_id;
    std::string extension;
    std::string content_b64;
    // Of the text that the file was made of.
    std::string fingerprint;
};
RECORD(PublicationExportSaveArgs, piece_id, extension, content_b64, fingerprint)

struct PublicationExportSaved {
    std::string path;
    bool draft = true;
};
RECORD(PublicationExportSaved, path, draft)

// The text that leaves the studio: to be copied, or as a file. Nothing blocked ever does, and what nobody has
// signed is marked as a draft.
PublicationExport export_publication(AppContext& context, const PublicationExportArgs& args);
PublicationExportSaved save_export(AppContext& context, const PublicationExportSaveArgs& args);

}
