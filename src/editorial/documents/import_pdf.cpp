#include "editorial/documents/import_pdf.h"

#include "core/context.h"
#include "core/files.h"
#include "core/id.h"
#include "core/pattern.h"
#include "core/process/tools.h"
#include "core/text.h"
#include "editorial/documents/joined_lines.h"
#include "editorial/documents/pdf_signs.h"
#include "editorial/documents/symbol_font.h"

#include <fmt/format.h>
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

// What the program prints, up to more than anybody can import. A small file can make it take all the memory
// there is.
std::pair<ToolOutput, std::string> run_reader(std::filesystem::path program,
                                              std::vector<std::string> arguments, const std::stop_token& stop,
                                              std::chrono::seconds patience = std::chrono::minutes{1})
{
    constexpr std::size_t ENOUGH = 16 << 20;
    constexpr std::size_t MOST_MEMORY = 1 << 30;
    if (const auto limiter = find_tool("prlimit")) {
        arguments.insert(arguments.begin(), {fmt::format("--as={}", MOST_MEMORY), program.string()});
        program = *limiter;
    }
    std::string text;

    struct Enough {
    };

    try {
        const ToolOutput run =
            run_tool({.program = program, .arguments = std::move(arguments)},
                     {.stop = stop, .time_limit = patience, .on_line = [&](std::string_view line) {
                          text.append(line).append("\n");
                          if (text.size() > ENOUGH)
                              throw Enough();
                      }});
        return {run, std::move(text)};
    } catch (const Enough&) {
        // The program goes with its output.
        return {ToolOutput(), std::move(text)};
    } catch (const AppError& failure) {
        if (failure.code == ErrorCode::TIMEOUT)
            throw Patience::exhausted();
        throw;
    }
}

std::string read_text(const std::filesystem::path& program, const WorkFile& file, const std::stop_token& stop)
{
    auto [run, text] =
        run_reader(program, {"-raw", "-enc", "UTF-8", "-nopgbrk", "-q", file.path.string(), "-"}, stop);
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

// What the text alone doesn't tell. Nothing where nobody could look.
struct Looked {
    std::optional<std::vector<std::vector<PdfLine>>> lines;
    std::optional<std::vector<PdfSign>> signs;
};

// The same package has all these programs.
std::optional<std::string> look_with(std::string_view tool, std::vector<std::string> arguments,
                                     const std::stop_token& stop, std::chrono::seconds patience)
{
    const auto program = find_tool(tool);
    if (!program)
        return std::nullopt;
    try {
        auto [run, text] = run_reader(*program, std::move(arguments), stop, patience);
        return run.succeeded() ? std::optional(std::move(text)) : std::nullopt;
    } catch (const AppError& failure) {
        if (failure.code == ErrorCode::CANCELLED)
            throw;
        spdlog::warn("no se han podido mirar los signos de un PDF: {}", failure.text());
        return std::nullopt;
    }
}

Looked look_at(const WorkFile& file, const std::stop_token& stop)
{
    // Drawing pages that are full of pictures takes long.
    const auto drawing =
        look_with("pdftocairo", {"-svg", file.path.string(), "-"}, stop, std::chrono::seconds{10});
    const auto layout = look_with("pdftohtml", {"-xml", "-i", "-q", "-stdout", file.path.string()}, stop,
                                  std::chrono::seconds{30});
    Looked looked;
    if (drawing)
        looked.lines = lines_in_drawing(*drawing);
    if (layout)
        looked.signs = signs_in_layout(*layout, looked.lines.value_or(std::vector<std::vector<PdfLine>>()));
    return looked;
}

// A list's items stand in lines of their own here.
std::string_view without_bullet(std::string_view line)
{
    for (const std::string_view bullet : {"•", "·", "▪", "◦", "●", "○", "■"})
        if (line.starts_with(bullet))
            return line.substr(bullet.size());
    return line;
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
        shown += is_symbol ? shown_symbol(character - 0xF000, FontKind::SYMBOLS) : character;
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
    const std::string letters = read_text(*program, file, context.closing);
    const auto [lines, signs] = look_at(file, context.closing);
    const std::string text = signs ? with_signs(letters, *signs, Patience(context.closing)) : letters;
    ImportedText result{
        .warnings = {"PDF: solo se extrae el texto incrustado. Las páginas escaneadas y las tablas "
                     "pueden perderse o desordenarse; revisa el resultado."}};
    if (!signs)
        result.serious.emplace_back(
            "No se han podido comprobar los signos de este PDF, como «µ» o «≥». Compara "
            "las dosis con el original.");
    else if (!lines)
        result.warnings.emplace_back("No se ha podido comprobar si este PDF tiene texto tachado.");
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find("\n\n", start), text.size());
        std::vector<std::string_view> lines;
        for (const std::string_view line :
             text::split(std::string_view(text).substr(start, end - start), '\n'))
            if (const std::string_view words = text::trim(line); !words.empty())
                lines.push_back(words);
        for (const std::string& joined : joined_lines(lines))
            if (std::string paragraph = with_doubts(clean_text(without_bullet(joined))); !paragraph.empty())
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
