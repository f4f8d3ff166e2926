/*
 * Finds which unit a row of words begins with and puts spellings in two languages down to one name
 * and a factor, so that amounts of the same name can be compared. The table is the single source:
 * unit_at turns it into a map from spelling to unit on its first call and keeps that map. Units of
 * two words are handled by hand around the lookup. People count as a unit too, through is_people,
 * but only once no other unit fits.
 */
#include "domain/spanish/figures/units.h"

#include <algorithm>
#include <map>
#include <span>

namespace vellamor
{

namespace
{

// The unit is written with kind, name and factor only, so its length stays at the default of 1.
// Longer ones get theirs in unit_at.
struct Spelled {
    Unit unit;
    std::vector<std::string_view> spellings;
};

// Times are told in days. labels.cpp compares with exactly 1.0 / 24 to recognise hours, so this
// must stay the same expression.
constexpr double HOUR = 1.0 / 24;
// The mean month, 30.4375 days, so that twelve of them make a year of 365.25.
constexpr double MONTH = 365.25 / 12;

// Built once, on the first call. The names and spellings are views of literals, which live as long
// as the program.
const std::vector<Spelled>& table()
{
    using enum UnitKind;
    // A factor turns an amount into the unit it is named for: "2 g" is 2 * 1e3 = 2000 mg, and "5
    // ‰" is 5 * 0.1 = 0.5 %. Spellings have no accents, so "años" is "anos". Some forms are left
    // out because they mean something else as well: with "sobre" listed, "3 sobre 10" would be
    // three sachets.
    static const std::vector<Spelled> units = {
        {{MEASURE, "mg", 1e-3},
         {"mcg", "ug", "µg", "μg", "microgramo", "microgramos", "microgram", "micrograms"}},
        {{MEASURE, "mg", 1}, {"mg", "miligramo", "miligramos", "milligram", "milligrams"}},
        {{MEASURE, "mg", 1e3}, {"g", "gr", "gramo", "gramos", "gram", "grams"}},
        {{MEASURE, "mg", 1e6}, {"kg", "kilo", "kilos", "kilogramo", "kilogramos", "kilogram", "kilograms"}},
        {{MEASURE, "mg", 453'592}, {"libra", "libras", "pound", "pounds", "lb"}},
        {{MEASURE, "ml", 1},
         {"ml", "cc", "mililitro", "mililitros", "milliliter", "milliliters", "millilitres"}},
        {{MEASURE, "ml", 10}, {"cl", "centilitro", "centilitros"}},
        {{MEASURE, "ml", 100}, {"dl", "decilitro", "decilitros"}},
        {{MEASURE, "ml", 1e3}, {"l", "litro", "litros", "liter", "liters", "litre", "litres"}},
        {{MEASURE, "mmol", 1}, {"mmol", "milimol", "milimoles"}},
        {{MEASURE, "cm", 0.1}, {"mm", "milimetro", "milimetros", "millimeter", "millimeters"}},
        {{MEASURE, "cm", 1}, {"cm", "centimetro", "centimetros", "centimeter", "centimeters"}},
        {{MEASURE, "cm", 100}, {"m", "metro", "metros", "meter", "meters", "metres"}},
        {{MEASURE, "cm", 1e5}, {"km", "kilometro", "kilometros", "kilometer", "kilometers"}},
        {{MEASURE, "mmHg", 1}, {"mmhg"}},
        {{MEASURE, "UI", 1}, {"ui", "iu", "unidad", "unidades", "units"}},
        {{MEASURE, "kcal", 1}, {"kcal", "caloria", "calorias", "kilocaloria", "kilocalorias", "calories"}},
        {{MEASURE, "°C", 1}, {"°", "º", "grados", "degrees"}},
        {{MEASURE, "€", 1}, {"€", "euro", "euros"}},
        {{TIME, "día", HOUR / 3600}, {"segundo", "segundos", "second", "seconds", "seg", "s"}},
        {{TIME, "día", HOUR / 60}, {"minuto", "minutos", "minute", "minutes", "min", "mins"}},
        {{TIME, "día", HOUR}, {"hora", "horas", "hour", "hours", "h", "hs"}},
        {{TIME, "día", 1}, {"dia", "dias", "day", "days"}},
        {{TIME, "día", 7}, {"semana", "semanas", "week", "weeks"}},
        {{TIME, "día", MONTH}, {"mes", "meses", "month", "months"}},
        {{TIME, "día", 3 * MONTH}, {"trimestre", "trimestres", "trimester", "trimesters"}},
        {{TIME, "día", 12 * MONTH}, {"ano", "anos", "year", "years", "yr", "yrs"}},
        {{TIME, "día", 120 * MONTH}, {"decada", "decadas", "decade", "decades"}},
        {{DOSE, "comprimido", 1},
         {"comprimido", "comprimidos", "pastilla", "pastillas", "pildora", "pildoras", "tableta", "tabletas",
          "capsula", "capsulas", "tablet", "tablets", "pill", "pills", "capsule", "capsules"}},
        {{DOSE, "dosis", 1},
         {"dosis", "dose", "doses", "inyeccion", "inyecciones", "pinchazos", "injections"}},
        {{DOSE, "gota", 1}, {"gota", "gotas", "drops"}},
        {{DOSE, "sobre", 1}, {"sobres", "sachets"}},
        {{DOSE, "inhalación", 1}, {"inhalacion", "inhalaciones", "puffs"}},
        {{DOSE, "cucharada", 1}, {"cucharada", "cucharadas", "cucharadita", "cucharaditas", "spoonfuls"}},
        {{DOSE, "ampolla", 1}, {"ampolla", "ampollas"}},
        {{DOSE, "parche", 1}, {"parche", "parches"}},
        {{DOSE, "supositorio", 1}, {"supositorio", "supositorios"}},
        {{DOSE, "vaso", 1}, {"vaso", "vasos", "glass", "glasses"}},
        {{DOSE, "taza", 1}, {"taza", "tazas", "cafes", "cup", "cups"}},
        {{DOSE, "copa", 1}, {"copa", "copas", "cervezas", "drink", "drinks"}},
        {{DOSE, "ración", 1}, {"racion", "raciones", "porciones", "piezas", "servings", "portions"}},
        {{DOSE, "cigarrillo", 1}, {"cigarrillo", "cigarrillos", "cigarros", "pitillos", "cigarettes"}},
        {{DOSE, "paso", 1}, {"pasos", "steps"}},
        {{TIMES, "vez", 1}, {"vez", "veces", "times", "fold"}},
        {{PERCENT, "%", 1}, {"%"}},
        {{PERCENT, "%", 0.1}, {"‰"}},
    };
    return units;
}

// Whole words, so each form in use needs its own entry. "mayores" and "menores" are not among
// them, as they also compare amounts, and shares.cpp asks for them itself where they can mean
// people.
constexpr std::string_view PEOPLE[] = {
    "adolescente", "adolescentes", "adulto",        "adultos",    "adultas",     "ancianos",
    "ancianas",    "bebes",        "casos",         "ciudadanos", "diabeticos",  "embarazadas",
    "embarazos",   "enfermos",     "espanoles",     "espanolas",  "fumadores",   "fumadoras",
    "gente",       "habitantes",   "hombre",        "hombres",    "individuos",  "jovenes",
    "medicos",     "mujer",        "mujeres",       "ninas",      "nino",        "ninos",
    "paciente",    "pacientes",    "participantes", "persona",    "personas",    "poblacion",
    "sanitarios",  "usuarios",     "vacunados",     "vacunadas",  "voluntarios", "voluntarias",
    "adolescents", "adult",        "adults",        "boys",       "cases",       "child",
    "children",    "girls",        "individuals",   "infants",    "inhabitants", "men",
    "participant", "participants", "patient",       "patients",   "people",      "persons",
    "physicians",  "residents",    "smokers",       "subjects",   "users",       "volunteers",
    "women",       "woman",        "man",
};

}

std::optional<Unit> unit_at(const std::vector<std::string_view>& words)
{
    // The map is filled once and then only read.
    static const std::map<std::string_view, Unit> known = [] {
        std::map<std::string_view, Unit> units;
        for (const Spelled& spelled : table())
            for (const std::string_view spelling : spelled.spellings)
                units.emplace(spelling, spelled.unit);
        // emplace keeps the first entry for a spelling, so if one were listed twice, the earlier
        // row of the table would win.
        return units;
    }();
    // Gives an empty word past the end, which matches no unit and no people. An empty list
    // therefore has no unit, and the tests for a second word need no check of their own.
    const auto word = [&](std::size_t at) { return at < words.size() ? words[at] : std::string_view(); };
    // "por" and "per" are no units by themselves, so these pairs have to be found before the
    // lookup.
    if ((word(0) == "por" && word(1) == "ciento") || (word(0) == "per" && word(1) == "cent"))
        return Unit{UnitKind::PERCENT, "%", 1, 2};
    if (word(0) == "percent" || word(0) == "percentage")
        return Unit{UnitKind::PERCENT, "%", 1, 1};
    // Per thousand is told in percent: "7 por mil" is 7 * 0.1 = 0.7 %.
    if (word(0) == "por" && word(1) == "mil")
        return Unit{UnitKind::PERCENT, "%", 0.1, 2};
    // Must come before the lookup, which would find "mm" and read a blood pressure as a length.
    if (word(0) == "mm" && word(1) == "hg")
        return Unit{UnitKind::MEASURE, "mmHg", 1, 2};
    const auto unit = known.find(word(0));
    // Only words that are no other unit get here, so a spelling in the table goes before the same
    // word for people.
    if (unit == known.end())
        return is_people(word(0)) ? std::optional(Unit{UnitKind::PEOPLE, "persona", 1, 1}) : std::nullopt;
    // A copy, because the length may change below and the map is shared by all calls.
    Unit found = unit->second;
    // The second word adds nothing to the unit but belongs to it, so a caller that skips by length
    // does not stumble over it.
    if (found.name == "UI" && (word(1) == "internacionales" || word(1) == "international"))
        found.length = 2;
    // Takes the "C" of "38 °C" along when it is a token of its own. It is compared in lower case,
    // as the words are expected to come.
    if (found.name == "°C" && word(1) == "c")
        found.length = 2;
    return found;
}

bool is_people(std::string_view word)
{
    // Compares the whole word with each entry, so the list needs no order.
    return std::ranges::find(PEOPLE, word) != std::end(PEOPLE);
}

}
