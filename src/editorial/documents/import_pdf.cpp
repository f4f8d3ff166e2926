#include "editorial/documents/import_pdf.h"

#include "core/context.h"
#include "core/files.h"
#include "core/id.h"
#include "core/pattern.h"
#include "core/process/tools.h"
#include "core/text.h"
#include "editorial/documents/pdf_signs.h"
#include "editorial/documents/symbol_font.h"

#include <spdlog/spdlog.h>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view TOOL = "pdftotext";

std::filesystem::path work_folder(const AppContext& context)
{
    return context.paths.cache_dir / "importar";
}

// A copy for the programs that read it.
class WorkFile
{
public:
    WorkFile(const AppContext& context, std::string_view bytes)
        : path(work_folder(context) / (new_id() + ".pdf"))
    {
        write_file_atomic(path, bytes);
    }

    ~WorkFile()
    {
        std::error_code ignored;
        std::filesystem::remove(path, ignored);
    }

    WorkFile(const WorkFile&) = delete;
    WorkFile& operator=(const WorkFile&) = delete;

    const std::filesystem::path path;
};

// What the program prints, up to more than anybody can import.
std::pair<ToolOutput, std::string> run_reader(const std::filesystem::path& program,
                                              std::vector<std::string> arguments,
                                              std::chrono::seconds patience = std::chrono::minutes{1})
{
    constexpr std::size_t ENOUGH = 16 << 20;
    std::string text;
    ToolOutput run = run_tool({.program = program, .arguments = std::move(arguments)},
                              {.time_limit = patience, .on_line = [&](std::string_view line) {
                                   if (text.size() < ENOUGH)
                                       text.append(line).append("\n");
                               }});
    return {std::move(run), std::move(text)};
}

std::string read_text(const std::filesystem::path& program, const WorkFile& file)
{
    auto [run, text] = run_reader(program, {"-enc", "UTF-8", "-nopgbrk", "-q", file.path.string(), "-"});
    if (!run.succeeded()) {
        const AppError failure = tool_error(TOOL, run);
        if (failure.code == ErrorCode::DISK_FULL)
            throw failure;
        throw AppError(ErrorCode::EXTERNAL_TOOL, "El PDF está dañado o protegido con contraseña.")
            .with_detail(failure.detail.value_or(""))
            .with_recovery("Guárdalo de nuevo, sin contraseña, desde el programa con el que lo abres, o pega "
                           "su texto.");
    }
    return std::move(text);
}

// Drawing pages that are full of pictures takes long. What isn't drawn by then isn't looked at.
std::vector<std::vector<PdfLine>> read_lines(const WorkFile& file)
{
    constexpr std::chrono::seconds PATIENCE{10};
    const auto program = find_tool("pdftocairo");
    return program
               ? lines_in_drawing(run_reader(*program, {"-svg", file.path.string(), "-"}, PATIENCE).second)
               : std::vector<std::vector<PdfLine>>();
}

// The same package has all these programs. Without them, the text is as good as its letters.
std::vector<PdfSign> read_signs(const WorkFile& file)
{
    try {
        const auto program = find_tool("pdftohtml");
        return program ? signs_in_layout(
                             run_reader(*program, {"-xml", "-i", "-q", "-stdout", file.path.string()}).second,
                             read_lines(file))
                       : std::vector<PdfSign>();
    } catch (const std::exception& failure) {
        spdlog::warn("no se han podido mirar los signos de un PDF: {}", failure.what());
        return {};
    }
}

// Words that were parted at the end of a line.
std::string with_whole_words(std::string_view text)
{
    static const Pattern parted(R"( (\p{L}) - \n (\p{Ll}) )");
    std::string result;
    std::size_t position = 0;
    for (const Match& match : parted.find_all(text)) {
        result += text.substr(position, match[1].end - position);
        position = match[2].start;
    }
    result += text.substr(position);
    return result;
}

}

static std::string with_doubts(std::string_view text)
{
    // "10⁹/L" comes as "109/L", as "10 9 /L" or without its exponent, which stands in another line then.
    static const Pattern exponent(R"(
        (?<![\d.,]) 10 \s? [-−–]? (?:[2-9]|1[0-2]) (?= \s? / )
        | (?<=\d|\s) [x×·∙*] \s? 10 \s? [-−–]? \s? (?:[1-9]|1[0-5]) (?! [\d.,]\d | \d )
        | (?<=\d|\s) [x×·∙*] \s? 10 (?= \s? /)
        | (?<![\d.,]) 10 (?:[3-9]|1[0-2]) (?= \s (?:UFC|CFU|UFP|PFU|copias|células|cells|leucocitos|plaquetas|partículas|bacterias)\b )
    )");
    std::string result;
    std::size_t position = 0;
    const std::string mark = text::from_characters({&DOUBT, 1});
    for (const Match& match : exponent.find_all(text)) {
        result.append(text.substr(position, match[0].start - position)).append(mark);
        position = match[0].start;
    }
    result += text.substr(position);
    // Without the names of its signs, a font of symbols gives their places only.
    std::u32string shown;
    for (const char32_t character : text::to_characters(result)) {
        const bool is_symbol = is_private_symbol(character);
        if (is_symbol || character == 0xFFFD || character == UNKNOWN_SYMBOL)
            shown += DOUBT;
        shown += is_symbol ? shown_symbol(character - 0xF000) : character;
    }
    return text::from_characters(shown);
}

ImportedText pdf_text(AppContext& context, std::string_view bytes)
{
    if (!bytes.starts_with("%PDF-"))
        throw AppError::invalid_input("El archivo no es un PDF.");
    const auto program = find_tool(TOOL);
    if (!program)
        throw AppError(ErrorCode::UNSUPPORTED, "Falta el programa que lee los PDF.")
            .with_recovery("Instala Poppler, o pega el texto del documento.");

    const WorkFile file(context, bytes);
    const std::string text = with_whole_words(with_signs(read_text(*program, file), read_signs(file)));
    ImportedText result{
        .warnings = {"PDF: solo se extrae el texto incrustado. Las páginas escaneadas y las tablas "
                     "pueden perderse o desordenarse; revisa el resultado."}};
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find("\n\n", start), text.size());
        const auto lines = text::split(std::string_view(text).substr(start, end - start), '\n');
        if (std::string paragraph = with_doubts(clean_text(text::join(lines, " "))); !paragraph.empty())
            result.paragraphs.push_back({std::move(paragraph)});
        start = end + 2;
    }
    settle_doubts(result);
    return result;
}

void remove_abandoned_pdfs(const AppContext& context)
{
    std::error_code ignored;
    std::filesystem::remove_all(work_folder(context), ignored);
}

}
