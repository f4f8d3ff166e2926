/*
 * Measures the reading of pictures on a made-up hospital form that ffmpeg draws into a video. One
 * bench counts the fields that are found on a single picture, by size of letter and ground; the
 * other times the scan of a whole video beside bare Tesseract, then that of a still screen beside
 * the first. Both draw into the one file of a Reading, so each drawing replaces the one before and
 * has to come before the scan that uses it.
 */
#include "core/bench.h"
#include "core/context.h"
#include "core/id.h"
#include "core/platform.h"
#include "core/process/ffmpeg.h"
#include "core/process/picture_stream.h"
#include "core/temporary_folder.h"
#include "privacy/pictures/export_scans.h"
#include "privacy/pictures/prepared_picture.h"

namespace vellamor::privacy
{

namespace
{

struct Field {
    std::string_view label;
    std::string_view value;
};

// Made up.
constexpr Field FORM[] = {
    {"Apellidos y nombre", "García Molina, Rosario"},
    {"NHC", "458213"},
    {"Fecha de nacimiento", "14/03/1957"},
    {"DNI", "12345678Z"},
    {"Teléfono", "612 345 678"},
    {"Correo electrónico", "rosario.garcia@correo.es"},
    {"CIP", "GRML570314912015"},
    {"Domicilio", "Calle Mayor, 14, 3.º B"},
};

struct Screen {
    int letters = 13;
    bool is_dark = false;
    // The clock of the program changes every second, as some do.
    bool has_clock = false;
    int seconds = 1;
};

// A recorded hospital program, as an export leaves it.
void draw(const Screen& screen, const std::filesystem::path& file)
{
    const std::string_view ground = screen.is_dark ? "0x1e1e22" : "0xf0f0f0";
    const std::string_view ink = screen.is_dark ? "0xe0e0e0" : "0x111111";
    const std::string_view frame = screen.is_dark ? "0x666666" : "0x999999";
    const std::string style = fmt::format("font='DejaVu Sans':fontsize={}:fontcolor={}", screen.letters, ink);
    // The filter that changes nothing comes first, so that whatever is added can start with a
    // comma.
    std::string filter = "null";
    const int row = 3 * screen.letters;
    int y = row;
    // The step runs after at was counted up, so y moves on only when at has become even, and two
    // fields share a row. With letters of 13 a row is 39 pixels: the first pair stands at y 39,
    // the second at 78, and y ends at 195, from which the notes are counted.
    for (std::size_t at = 0; at < std::size(FORM); ++at, y += at % 2 == 0 ? row : 0) {
        const int x = at % 2 == 0 ? 40 : 960;
        filter +=
            fmt::format(",drawtext={0}:x={1}:y={2}:text='{3}',drawbox=x={4}:y={5}:w=440:h={6}:color={7},"
                        "drawtext={0}:x={8}:y={2}:text='{9}'",
                        style, x, y, FORM[at].label, x + 340, y - screen.letters / 2, 2 * screen.letters,
                        frame, x + 350, FORM[at].value);
    }
    for (int line = 0; line < 12; ++line)
        filter +=
            fmt::format(",drawtext={}:x=40:y={}:text='Refiere disnea de esfuerzo desde hace dos semanas. "
                        "Se ajusta el tratamiento y se solicita ecocardiograma.'",
                        style, y + (line + 1) * 2 * screen.letters);
    // Prints the whole seconds of the video's time. The backslashes keep the colons from ending
    // the option.
    if (screen.has_clock)
        filter += fmt::format(",drawtext={}:x=1700:y=1000:text='%{{eif\\:t\\:d}} s'", style);
    run_ffmpeg({.arguments = {"-y", "-f", "lavfi", "-i",
                              fmt::format("color={}:s=1920x1080:r=25:d={}", ground, screen.seconds), "-vf",
                              filter + ",format=yuv420p", "-c:v", "libx264", "-preset", "medium", "-crf",
                              "20", file}});
}

// For measurements, where nobody wants to go first.
struct Reading {
    // The order matters: the context needs the folder, and the reader needs the context and the
    // scanner. They are destroyed in reverse, so the folder goes last.
    const TemporaryFolder folder;
    AppContext context{{.data_dir = folder.path() / "data", .secrets = std::make_shared<MemoryStore>()}};
    const std::shared_ptr<const Scanner> scanner = std::make_shared<Scanner>(
        std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>()));
    PictureReader reader{context, scanner};
    const std::filesystem::path file = context.paths.exports_dir / "pantalla.mp4";

    Reading() { std::filesystem::create_directories(file.parent_path()); }

    void scan() { scan_export(context, reader, *scanner, JobHandle({}, new_id()), {"pieza", file}); }
};

const Bench found_bench("Privacy: data found on a hospital screen, by size of letter", [] {
    Reading reading;
    for (const int letters : {11, 13, 16, 20, 26})
        for (const bool is_dark : {false, true}) {
            draw({.letters = letters, .is_dark = is_dark}, reading.file);
            PictureStream pictures({.input = file_input_args(reading.file)});
            const PictureText picture = reading.reader.read_text(pictures.next({}).value(), {}).get();
            const auto matches = reading.scanner->matches(picture.text);
            // A label may belong to what was found, and an address ends before the floor.
            const auto found = std::ranges::count_if(FORM, [&](const Field& field) {
                // Each field counts once, however many matches hold it. A match "NHC 458213" holds
                // the value 458213, and a match "Calle Mayor, 14" is the beginning of the address,
                // so both would count.
                return std::ranges::any_of(matches, [&](const DetectorMatch& match) {
                    const std::string_view data = match.span.of(picture.text);
                    return data.find(field.value) != data.npos || field.value.starts_with(data);
                });
            });
            report(fmt::format("{} pixels, {}", letters, is_dark ? "dark" : "light"),
                   static_cast<double>(found), fmt::format("of {}", std::size(FORM)));
        }
});

const Bench time_bench("Privacy: the pictures of a video, beside Tesseract alone on all processors", [] {
    constexpr int SECONDS = 120;
    Reading reading;
    draw({.has_clock = true, .seconds = SECONDS}, reading.file);
    std::vector<GreyPicture> pictures;
    PictureStream stream({.input = file_input_args(reading.file), .filter = "fps=1:round=up:start_time=0"});
    // They are prepared here, outside what is timed, so that Tesseract alone is measured by its
    // reading.
    while (auto picture = stream.next({}))
        pictures.push_back(prepared(*picture));
    const auto tesseract_alone = [&] {
        // Each thread takes the next picture that none has taken, so a slow one holds up no other.
        // The threads are joined when their vector goes, before this counter does and before the
        // call returns, so the time covers the last picture too.
        std::atomic<std::size_t> next = 0;
        std::vector<std::jthread> processors;
        for (std::uint32_t processor = 0; processor < platform::processors(); ++processor)
            processors.emplace_back([&] {
                for (std::size_t at = next++; at < pictures.size(); at = next++)
                    read_as_it_is(pictures[at], Haste::NONE, {});
            });
    };
    const double changing = best_ms([&] { reading.scan(); }, 2);
    compare("a picture that changes every second", changing, best_ms(tesseract_alone, 2), 1.2);
    // Without the clock every second looks the same. The time of the first video is already kept,
    // so its file may be replaced.
    draw({.seconds = SECONDS}, reading.file);
    compare("a still screen, beside that", best_ms([&] { reading.scan(); }, 2), changing, 0.25);
});

}

}
