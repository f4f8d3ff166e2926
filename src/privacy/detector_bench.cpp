#include "core/bench.h"
#include "privacy/detector.h"

#include <fmt/format.h>

namespace vellamor::privacy
{

namespace
{

// About 2,000 words, which is a video of a quarter of an hour.
constexpr std::size_t SCRIPT = 12'000;
constexpr std::size_t LONG_TEXT = 200'000;

constexpr std::string_view PROSE = "La paciente refiere dolor torácico desde hace tres semanas; se realizó "
                                   "una ecocardiografía en la consulta y se "
                                   "ajustó el tratamiento con 50 mg diarios. En el ensayo participaron 1250 "
                                   "personas entre 2018 y 2021, con una "
                                   "media de seguimiento de 24 meses. ¿Qué significa esto para ti? Que María "
                                   "José Pérez, del Hospital Clínico, "
                                   "recomienda caminar 30 minutos al día.\n";

std::string repeated(std::string_view start, std::string_view unit, std::size_t size)
{
    std::string text(start);
    while (text.size() < size)
        text += unit;
    return text;
}

// What people paste by accident or on purpose: runs that a careless pattern tries to share out in every way.
const Bench detector_bench("Privacy: detector (a script stays under 50 ms)", [] {
    const struct {
        std::string_view name;
        std::string_view start;
        std::string_view unit;
    } texts[] = {
        {"prose", "", PROSE},
        {"digits", "", "1234567890"},
        {"single digits", "", "1 "},
        {"phone numbers", "", "+34 600 123 456 "},
        {"digits after plus signs", "", "+12345678901234567890123"},
        {"blanks", "", " "},
        {"blanks after a label", "NHC", " "},
        {"blanks after a card label", "TSI", " "},
        {"blanks after a street", "calle", " "},
        {"labels and blanks", "", "NHC    edad    calle    paciente    "},
        {"letters", "", "a"},
        {"capitalised letters", "A", "a"},
        {"dotted letters", "", "a."},
        {"domain without end", "a@", "a."},
        {"particles", "Paciente del Hospital", " de la"},
        {"names", "", "Ana "},
        {"full names", "", "María López. "},
        {"ages", "Paciente ", "de 5 años "},
        {"streets", "", "calle "},
        {"short sentences", "", "paciente de 5 años, cama 3. "},
        {"accents apart", "", "Varo\u0301n de 45 an\u0303os. "},
    };
    for (const auto& [name, start, unit] : texts)
        for (const std::size_t size : {SCRIPT, LONG_TEXT}) {
            const std::string text = repeated(start, unit, size);
            report(fmt::format("{}, {} KB", name, size / 1000), best_ms([&] { detect(text); }, 3), "ms");
        }
});

}

}
