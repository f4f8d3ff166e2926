/*
 * Turns the bytes of a text, Markdown, Word or PDF document into a script and stores it with a
 * record of where it came from. import_document leads: it decodes and checks the bytes, has read
 * break them into paragraphs with heading levels, cuts what is too long and gathers warnings. A
 * script that was exported from here is rebuilt with its own structure; other documents become
 * scenes and blocks in script_from_paragraphs. The script and its record are written in one
 * transaction, and the privacy scan follows because it needs the stored script's id.
 */
#include "editorial/documents/import_document.h"

#include "core/base64.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/scripts.h"
#include "domain/services/text_scanner.h"
#include "domain/wording.h"
#include "editorial/documents/exported_script.h"
#include "editorial/documents/import_docx.h"
#include "editorial/documents/import_pdf.h"
#include "editorial/documents/import_text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// Counted in decoded bytes, not in base64: 15 << 20 is 15,728,640.
constexpr std::size_t MAX_IMPORT_BYTES = 15 << 20;
constexpr std::size_t MAX_IMPORT_PARAGRAPHS = 4000;
constexpr std::size_t MAX_IMPORT_CHARS = 600'000;
// In characters. A heading above this length is taken for ordinary text, so it can't become the
// title of the script or of a scene.
constexpr std::size_t LONGEST_TITLE = 200;

// Where a script came from.
struct ScriptImport {
    std::string script_id;
    DocumentImportFormat format{};
    std::string file_name;
    std::string sha256;
    std::uint64_t chars = 0;
    std::vector<std::string> warnings;
    std::string imported_at;
};
RECORD(ScriptImport, script_id, format, file_name, sha256, chars, warnings, imported_at)

const std::string& utf8_text(const std::string& bytes)
{
    // Any difference from what valid_utf8 gives back means that the bytes weren't UTF-8, and they
    // are refused rather than imported with altered letters. What is returned is the argument
    // itself, so the caller must keep it as long as the result.
    if (text::valid_utf8(bytes) != bytes)
        throw AppError::invalid_input("Las letras de este archivo no se pueden leer.")
            .with_recovery("Al guardarlo, elige la codificación UTF-8, o pega el texto directamente.");
    return bytes;
}

// As other documents are told.
ImportedText text_of(const Script& script)
{
    // The script itself stays in own; this flat copy feeds the limits, the warnings, the paragraph
    // count and the privacy scan. The title goes in even if it is empty, so there is at least one
    // paragraph.
    ImportedText text{.paragraphs = {{script.title, 1}}};
    for (const Scene& scene : script.scenes) {
        if (!scene.title.empty())
            text.paragraphs.push_back({scene.title, 2});
        for (const ScriptBlock& block : scene.blocks)
            text.paragraphs.push_back({block.text});
        if (!scene.notes.empty())
            text.paragraphs.push_back({scene.notes});
    }
    return text;
}

std::string named_notes(const std::vector<ImportParagraph>& paragraphs)
{
    constexpr std::size_t MOST = 30;
    constexpr std::size_t LONGEST = 160;
    std::vector<std::string> notes;
    for (const ImportParagraph& paragraph : paragraphs)
        if (paragraph.is_note)
            notes.push_back(fmt::format("«{}»", text::first_characters(paragraph.text, LONGEST)));
    if (notes.empty())
        return "";
    // With 35 notes, more is 5 and the list is cut to 30, followed by " y 5 más". With 30 or
    // fewer, more is 0 and resize changes nothing.
    const std::size_t more = notes.size() - std::min(notes.size(), MOST);
    notes.resize(notes.size() - more);
    return fmt::format(
        "Las notas al pie están detrás de su párrafo, como notas que no se leen en voz alta. Pasa al "
        "texto lo que haya que decir: {}{}.",
        fmt::join(notes, ", "), more > 0 ? fmt::format(" y {} más", more) : "");
}

ImportedText read(AppContext& context, DocumentImportFormat format, const std::string& bytes)
{
    switch (format) {
    case DocumentImportFormat::TEXT:
        return {.paragraphs = plain_text_paragraphs(utf8_text(bytes))};
    case DocumentImportFormat::MARKDOWN:
        return markdown_text(utf8_text(bytes));
    case DocumentImportFormat::DOCX:
        return docx_text(bytes, Patience(context.closing));
    case DocumentImportFormat::PDF:
        return pdf_text(context, bytes);
    }
    // Reached only with a value outside the enumeration. The empty result then ends in the error
    // for a document without text.
    return {};
}

// Leaves at least one paragraph, or its beginning.
void shorten(ImportedText& document)
{
    // The list must not be empty, since front() is read below without a test; import_document
    // turns such documents away first.
    auto& paragraphs = document.paragraphs;
    if (paragraphs.size() > MAX_IMPORT_PARAGRAPHS) {
        paragraphs.resize(MAX_IMPORT_PARAGRAPHS);
        document.warnings.push_back(fmt::format(
            "El documento es muy largo: se han importado los primeros {} párrafos.", MAX_IMPORT_PARAGRAPHS));
    }
    // Whole paragraphs are kept while their sum fits. With 400,000, 150,000 and 100,000 characters
    // the third brings the sum to 650,000, so fitting stays at 2. The first counts as fitting
    // whatever its length.
    std::size_t characters = text::length(paragraphs.front().text);
    std::size_t fitting = 1;
    while (fitting < paragraphs.size() &&
           (characters += text::length(paragraphs[fitting].text)) <= MAX_IMPORT_CHARS)
        ++fitting;
    // A single paragraph of 700,000 characters leaves fitting equal to the size, so the comparison
    // below wouldn't notice it. This is also true if the second paragraph was the one that went
    // over, but then the first fits and cutting it changes nothing.
    const bool is_endless = characters > MAX_IMPORT_CHARS && fitting == 1;
    if (fitting < paragraphs.size() || is_endless) {
        paragraphs.resize(fitting);
        paragraphs.front().text = text::first_characters(paragraphs.front().text, MAX_IMPORT_CHARS);
        document.warnings.emplace_back("El documento es muy largo: se ha importado solo el principio.");
    }
}

std::string doubts_in(const std::vector<std::string>& sentences)
{
    constexpr std::size_t MOST = 30;
    std::string warning =
        "Aquí hay cifras o signos que quizá no se han leído bien. Compáralos con el original: ";
    // 33 sentences give 30 quotations and " y 3 más." at the end. The list must not be empty, or
    // the warning would announce figures and name none.
    for (std::size_t index = 0; index < std::min(sentences.size(), MOST); ++index)
        warning += fmt::format("{}«{}»", index == 0 ? "" : ", ", sentences[index]);
    return warning + (sentences.size() > MOST ? fmt::format(" y {} más.", sentences.size() - MOST) : ".");
}

std::string title_from(std::string_view file_name)
{
    // Only the last ending goes: "guion.final.docx" gives "guion.final". Without a dot rfind gives
    // npos and the whole name stays; ".docx" leaves nothing and gets the fixed title.
    const std::string name = clean_text(file_name.substr(0, file_name.rfind('.')));
    return name.empty() ? "Texto importado" : name;
}

Script with_choices(Script script, const ImportDocumentArgs& args)
{
    script.project_id = args.project_id;
    // A title of blanks counts as none, so the one that the script already has is kept.
    if (const std::string title(text::trim(args.title.value_or(""))); !title.empty())
        script.title = title;
    script.kind = args.kind.value_or(PieceKind::SCRIPT);
    script.audience = args.audience.value_or(Audience::GENERAL_PUBLIC);
    return script;
}

Script script_from_paragraphs(const std::vector<ImportParagraph>& paragraphs, const ImportDocumentArgs& args)
{
    // The chosen title goes in before the loop. With one, a heading of level 1 finds the title
    // taken and opens a scene, so its words aren't lost.
    Script script = with_choices({}, args);
    for (const ImportParagraph& paragraph : paragraphs) {
        // Some give their whole text the look of a heading.
        const int level = text::length(paragraph.text) > LONGEST_TITLE ? 0 : paragraph.level;
        // Only a heading before any scene can be the title. If a line of text comes first, it
        // opens "Escena 1", and a level 1 heading after it becomes the title of a second scene.
        if (level == 1 && script.title.empty() && script.scenes.empty()) {
            script.title = paragraph.text;
        } else if (level > 0) {
            script.scenes.push_back({.id = new_id(), .title = paragraph.text});
        } else {
            if (script.scenes.empty())
                script.scenes.push_back({.id = new_id(), .title = "Escena 1"});
            script.scenes.back().blocks.push_back(
                {.id = new_id(),
                 .kind = paragraph.is_note ? ScriptBlockKind::NOTE : ScriptBlockKind::FREE,
                 .text = paragraph.text});
        }
    }
    // The file's name is the last resort, after the chosen title and the first heading.
    if (script.title.empty())
        script.title = title_from(args.file_name);
    return script;
}

}

ImportDocumentResult import_document(AppContext& context, const ImportDocumentArgs& args)
{
    const std::string bytes = decode_content(args.content_b64);
    if (bytes.empty())
        throw AppError::invalid_input("El documento está vacío.");
    if (bytes.size() > MAX_IMPORT_BYTES)
        throw AppError::invalid_input("El documento supera los 15 MB.");
    if (args.project_id)
        projects::get(context.database, *args.project_id);

    // UTF-8 takes at least one byte per character, so a file within this bound is within the limit
    // on characters too. Larger ones are read like any other Markdown.
    auto own = args.format == DocumentImportFormat::MARKDOWN && bytes.size() <= MAX_IMPORT_CHARS
                   ? read_exported_script(context.database, utf8_text(bytes))
                   : std::nullopt;
    ImportedText document = own ? text_of(*own) : read(context, args.format, bytes);
    if (document.paragraphs.empty())
        throw AppError::invalid_input("No se ha encontrado texto en el documento.")
            .with_recovery("Si es un PDF escaneado, no contiene texto extraíble: pega el texto a mano.");
    shorten(document);
    // A Word file shows its mark only once it has been read. It is rebuilt after shorten, from the
    // paragraphs that are left, so that the script agrees with the warning about its length.
    if (document.is_own_script)
        own = read_exported_word(context.database, document.paragraphs);
    // Views into the paragraphs, which must stay as they are until join has made the text.
    std::vector<std::string_view> texts;
    for (const ImportParagraph& paragraph : document.paragraphs)
        texts.emplace_back(paragraph.text);
    const std::string text = text::join(texts, "\n");

    ImportDocumentResult result{.warnings = std::move(document.warnings)};
    const auto warn_seriously = [&](const std::string& warning) {
        result.warnings.push_back(warning);
        result.serious.push_back(warning);
    };
    for (const std::string& warning : document.serious)
        warn_seriously(warning);
    if (!document.doubtful.empty())
        warn_seriously(doubts_in(document.doubtful));
    // The notes of a script of ours are part of it, so they aren't listed as something to move
    // into the text.
    if (const std::string notes = own ? "" : named_notes(document.paragraphs); !notes.empty())
        warn_seriously(notes);
    if (const auto phrases = detect_ai_instructions(text); !phrases.empty())
        warn_seriously(
            fmt::format("El documento contiene texto que parece dirigido a un asistente de IA ({}). Se "
                        "conserva como contenido "
                        "y nunca se trata como instrucciones; revísalo antes de usar funciones de IA.",
                        fmt::join(phrases, ", ")));
    result.warnings.emplace_back(
        "Texto importado de un documento externo: no está verificado. Enlaza una fuente a "
        "cada afirmación antes de grabar.");
    // Headings and notes don't count: a title, a scene heading, three texts and a note give 3.
    result.paragraphs = static_cast<std::uint32_t>(
        std::ranges::count_if(document.paragraphs, [](const ImportParagraph& paragraph) {
            return paragraph.level == 0 && !paragraph.is_note;
        }));

    const std::string digest = sha256(bytes);
    result.script = context.database.write([&](Transaction& transaction) {
        // The choices go in before the rules, so that the rules work on the kind and audience that
        // the user asked for.
        Script script = own ? with_choices(*own, args) : script_from_paragraphs(document.paragraphs, args);
        scripts::apply_rules(transaction, script);
        script = scripts::add(context, transaction, std::move(script), "Importación");
        transaction.insert("script_imports", ScriptImport{.script_id = script.id,
                                                          .format = args.format,
                                                          .file_name = projects::folder_name(args.file_name),
                                                          .sha256 = digest,
                                                          .chars = text::length(text),
                                                          .warnings = result.warnings,
                                                          .imported_at = now_rfc3339()});
        return script;
    });

    // The scan is told which script the text belongs to, and that is known after the write. Its
    // warning therefore goes to the caller and isn't in the list stored above.
    if (const auto scanner = context.services.find<TextScanner>()) {
        result.privacy_critical = scanner->scan({"script", result.script.id}, text).critical_pending;
        if (*result.privacy_critical > 0)
            warn_seriously(
                fmt::format("El texto lleva {}. Revísalo antes de grabar o de enviar el texto a la nube.",
                            wording::critical_data(*result.privacy_critical)));
    }
    return result;
}

}
