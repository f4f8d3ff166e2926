#include "editorial/documents/import_pdf.h"

#include "core/context.h"
#include "core/files.h"
#include "core/finally.h"
#include "core/id.h"
#include "core/pattern.h"
#include "core/process/tools.h"
#include "core/text.h"

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view TOOL = "pdftotext";

std::filesystem::path work_folder(const AppContext& context)
{
    return context.paths.cache_dir / "importar";
}

// What the program prints, up to more than anybody can import.
std::string run_reader(AppContext& context, const std::filesystem::path& program, std::string_view bytes)
{
    constexpr std::size_t ENOUGH = 16 << 20;
    constexpr std::chrono::minutes PATIENCE{1};

    const std::filesystem::path file = work_folder(context) / (new_id() + ".pdf");
    const Finally tidy_up([&] {
        std::error_code ignored;
        std::filesystem::remove(file, ignored);
    });
    write_file_atomic(file, bytes);
    std::string text;
    const ToolOutput run =
        run_tool({.program = program, .arguments = {"-enc", "UTF-8", "-nopgbrk", "-q", file.string(), "-"}},
                 {.time_limit = PATIENCE, .on_line = [&](std::string_view line) {
                      if (text.size() < ENOUGH)
                          text.append(line).append("\n");
                  }});
    if (!run.succeeded()) {
        const AppError failure = tool_error(TOOL, run);
        if (failure.code == ErrorCode::DISK_FULL)
            throw failure;
        throw AppError(ErrorCode::EXTERNAL_TOOL, "El PDF está dañado o protegido con contraseña.")
            .with_detail(failure.detail.value_or(""))
            .with_recovery("Guárdalo de nuevo, sin contraseña, desde el programa con el que lo abres, o pega "
                           "su texto.");
    }
    return text;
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

ImportedText pdf_text(AppContext& context, std::string_view bytes)
{
    if (!bytes.starts_with("%PDF-"))
        throw AppError::invalid_input("El archivo no es un PDF.");
    const auto program = find_tool(TOOL);
    if (!program)
        throw AppError(ErrorCode::UNSUPPORTED, "Falta el programa que lee los PDF.")
            .with_recovery("Instala Poppler, o pega el texto del documento.");

    const std::string text = with_whole_words(run_reader(context, *program, bytes));
    ImportedText result{
        .warnings = {"PDF: solo se extrae el texto incrustado. Las páginas escaneadas y las tablas "
                     "pueden perderse o desordenarse; revisa el resultado."}};
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find("\n\n", start), text.size());
        const auto lines = text::split(std::string_view(text).substr(start, end - start), '\n');
        if (std::string paragraph = clean_text(text::join(lines, " ")); !paragraph.empty())
            result.paragraphs.push_back({std::move(paragraph)});
        start = end + 2;
    }
    return result;
}

void remove_abandoned_pdfs(const AppContext& context)
{
    std::error_code ignored;
    std::filesystem::remove_all(work_folder(context), ignored);
}

}
