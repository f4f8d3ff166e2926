#include "core/bench.h"
#include "privacy/scanner.h"

namespace vellamor::privacy
{

namespace
{

constexpr std::string_view PROSE = "La paciente refiere dolor torácico desde hace tres semanas; se realizó "
                                   "una ecocardiografía en la consulta "
                                   "y se ajustó el tratamiento con 50 mg diarios. En el ensayo participaron "
                                   "1250 personas entre 2018 y 2021, "
                                   "con una media de seguimiento de 24 meses. ¿Qué significa esto para ti? "
                                   "Que María José Pérez, del Hospital "
                                   "Clínico, recomienda caminar 30 minutos al día.\n";

double scan_ms(std::string_view start, std::string_view unit, std::size_t size)
{
    std::string text(start);
    while (text.size() < size)
        text += unit;
    Scanner scanner(std::make_shared<ResolutionMemory>("salt", std::vector<RememberedDecision>()));
    return best_ms([&] { scanner.scan({"script", "1"}, text); });
}

// A text is scanned while it is typed, so even 200 KB should stay near 50 ms. The others are what people
// paste by accident or on purpose: runs that a careless pattern would try to share out in every way.
const Bench scanner_bench("Privacy: 200 KB of odd text, beside as much prose", [] {
    report("a script of 2,000 words", scan_ms("", PROSE, 12'000), "ms");

    const struct {
        std::string name;
        std::string_view start;
        std::string_view unit;
    } texts[] = {
        {"digits", "", "1234567890"},
        {"single digits", "", "1 "},
        {"digits after plus signs", "", "+12345678901234567890123"},
        {"blanks", "", " "},
        {"blanks after a label", "NHC", " "},
        {"blanks after a street", "calle", " "},
        {"labels and blanks", "", "NHC    edad    calle    paciente    "},
        {"letters", "", "a"},
        {"dotted letters", "", "a."},
        {"domain without end", "a@", "a."},
        {"particles", "Paciente del Hospital", " de la"},
        {"names", "", "Ana "},
        {"streets", "", "calle "},
        {"ages of patients", "", "paciente de 5 años, cama 3. "},
        {"accents apart", "", "Varo\u0301n de 45 an\u0303os. "},
    };
    const double prose = scan_ms("", PROSE, 200'000);
    for (const auto& [name, start, unit] : texts)
        compare(name, scan_ms(start, unit, 200'000), prose, 10);
});

}

}
