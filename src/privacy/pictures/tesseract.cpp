/*
 * Runs Tesseract as a child process on a grey picture and turns its table into words, grouped by
 * lines. The picture goes in as a file in memory, on request prepared first; the output is
 * collected whole and then parsed. A missing program, a failing exit code or a table without a
 * page throws, while a page without words is a valid result. Which languages are installed can be
 * asked separately.
 */
#include "privacy/pictures/tesseract.h"

#include "core/process/tools.h"
#include "core/text.h"
#include "privacy/pictures/prepared_picture.h"

#include <cmath>

#include <sys/mman.h>

namespace vellamor::privacy
{

namespace
{

constexpr double LEAST_CONFIDENCE = 20;

double number_in(std::string_view field, double otherwise = 0)
{
    // Text that is no number, and also nan and inf, gives otherwise. A nan must not get into the
    // keys of lines, since it would break the order of the map.
    const auto number = text::to_number<double>(text::trim(field));
    return number && std::isfinite(*number) ? *number : otherwise;
}

// A file that lies in no folder and on no disk. Tesseract takes it in at once, a pipe letter by letter.
FileHandle file_in_memory(const GreyPicture& picture)
{
    FileHandle file = FileHandle::take(memfd_create("picture", MFD_CLOEXEC), "memfd_create");
    // The header of a binary PGM: width, height and the highest grey value, followed by one byte a
    // dot. pixels therefore has to hold width * height bytes.
    file.write(fmt::format("P5\n{} {}\n255\n", picture.width, picture.height));
    file.write(picture.pixels);
    return file;
}

}

std::vector<std::string> tesseract_languages()
{
    const auto program = find_tool("tesseract");
    const auto listing = program ? ask_tool(*program, {"--list-langs"}) : std::nullopt;
    std::vector<std::string> languages;
    if (!listing)
        return languages;
    // The heading of the list has spaces in it and is dropped by that.
    for (const std::string_view line : text::split(listing->output, '\n'))
        if (const auto language = text::trim(line);
            !language.empty() && language.find(' ') == std::string_view::npos)
            languages.emplace_back(language);
    return languages;
}

std::optional<ReadPage> parse_tesseract_table(std::string_view table)
{
    enum Column { LEVEL, PAGE, BLOCK, PARAGRAPH, LINE, WORD, LEFT, TOP, WIDTH, HEIGHT, CONFIDENCE, TEXT };

    std::optional<ReadPage> page;
    std::map<std::array<double, 3>, std::vector<ReadWord>> lines;
    for (const std::string_view row : text::split(table, '\n')) {
        const auto fields = text::split(row, '\t');
        // Rows with fewer than 11 fields are skipped, so all columns up to CONFIDENCE exist below.
        // TEXT is checked for words alone.
        if (fields.size() <= CONFIDENCE)
            continue;
        if (fields[LEVEL] == "1")
            page = ReadPage{number_in(fields[WIDTH]), number_in(fields[HEIGHT]), {}};
        if (fields[LEVEL] != "5" || fields.size() <= TEXT)
            continue;
        ReadWord word{.text = std::string(text::trim(fields[TEXT])),
                      .left = number_in(fields[LEFT]),
                      .top = number_in(fields[TOP]),
                      .width = number_in(fields[WIDTH]),
                      .height = number_in(fields[HEIGHT]),
                      .confidence = number_in(fields[CONFIDENCE], -1)};
        // An unreadable confidence became -1 and falls out here. The key of block, paragraph and
        // line is compared as numbers, so block 2 comes before block 10, and the words of a line
        // keep the table's order.
        if (!word.text.empty() && word.confidence >= LEAST_CONFIDENCE)
            lines[{number_in(fields[BLOCK]), number_in(fields[PARAGRAPH]), number_in(fields[LINE])}]
                .push_back(std::move(word));
    }
    if (!page || page->width <= 0 || page->height <= 0)
        return std::nullopt;
    for (auto& [place, words] : lines)
        page->lines.push_back(std::move(words));
    return page;
}

ReadPage read_with_tesseract(const GreyPicture& picture, Haste haste, const std::stop_token& stop)
{
    return read_as_it_is(prepared(picture), haste, stop);
}

ReadPage read_as_it_is(const GreyPicture& picture, Haste haste, const std::stop_token& stop)
{
    const auto program = find_tool("tesseract");
    if (!program)
        throw AppError(ErrorCode::EXTERNAL_TOOL, "Falta el programa que lee el texto de las imágenes.")
            .with_recovery("Instala Tesseract con el idioma español, o revisa las imágenes a mano.");
    // Declared before the process, so that it outlives it.
    const FileHandle input = file_in_memory(picture);
    // It goes on without a language that isn't installed. Mode 11 looks for text anywhere in the picture.
    ChildProcess tesseract({.program = *program,
                            .arguments = {"/dev/stdin", "stdout", "-l", "spa+eng", "--psm", "11", "tsv"},
                            // It takes and gives back large pieces of memory all the time.
                            .environment = {{"OMP_THREAD_LIMIT", "1"},
                                            {"MALLOC_MMAP_THRESHOLD_", "1073741824"},
                                            {"MALLOC_TRIM_THRESHOLD_", "1073741824"}},
                            .input_file = &input,
                            .gives_output = true,
                            .gives_way = haste == Haste::NONE});
    // The output is read to its end before waiting: a child whose pipe is full would never exit.
    std::string table;
    for (std::string_view read = tesseract.read(stop); !read.empty(); read = tesseract.read(stop))
        table += read;
    const int exit_code = tesseract.wait(stop).value();
    auto page = exit_code == 0 ? parse_tesseract_table(text::valid_utf8(table)) : std::nullopt;
    if (!page)
        throw tool_error("Tesseract",
                         {.output = {}, .errors = tesseract.error_output(), .exit_code = exit_code});
    return *std::move(page);
}

}
