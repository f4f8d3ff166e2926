#pragma once

#include "domain/spanish/figures/number_words.h"

// The one reader of figures with what they count. Claims are compared with their sources by it, and texts
// with what was rewritten from them.
namespace vellamor
{

enum class AmountKind {
    // "500 adultos", "un riesgo de 2,5"
    COUNT,
    // Of a unit: "diez minutos", "0,4 mg"
    MEASURE,
    // A percentage that doesn't say of what it is one.
    PERCENTAGE,
    // Of people or things: "uno de cada tres", "el 26 % de las mujeres"
    SHARE,
    // A difference between groups, or between then and now: "un 26 % más", "el doble de riesgo"
    CHANGE,
    AGE,
    // No amount at all: a date, an hour of the day, a telephone number, "tipo 2", the 95 of "IC 95 %"
    LABEL,
};

struct Amount {
    AmountKind kind = AmountKind::COUNT;
    // With its unit, as it was written: "diez minutos". The places count bytes.
    std::string text;
    std::size_t start = 0;
    std::size_t end = 0;
    // In "un 30 %" and "treinta por ciento", 30.
    double number = 0;
    // The same for all ways to say it: a year and twelve months are as many days. Shares and changes are told
    // in percent.
    double value = 0;
    // What it may have been rounded by, in the same unit.
    double rounding = 0;
    // "mg", "día", "%", "persona"; empty where nothing known is counted.
    std::string unit;
    // By how many days it is told, as in "400 mg al día" and "dos veces por semana". Else 0.
    double per_days = 0;
    // "una fruta" and "las dos manos" are no figures. They are told all the same, since "2 manos" says no
    // more.
    bool is_loose = false;
};

// In the order of the text.
std::vector<Amount> read_amounts(std::string_view text, TextLanguage language = TextLanguage::SPANISH);

// Whether the known amount says the same, or the same more exactly: "29,7 %" bears out "30 %", and not the
// other way round. A difference between groups bears out no share of people.
bool bears_out(const Amount& known, const Amount& amount);

// As bears_out, but a change counts as a share.
bool has_same_value(const Amount& known, const Amount& amount);

// Those of the text that nothing in the reference bears out, but for loose ones.
std::vector<Amount> amounts_missing_from(const std::vector<Amount>& reference,
                                         const std::vector<Amount>& amounts);

// The figures of a text that the reference doesn't have, as they are written and each once: "20 %", "2024",
// "uno de cada tres". Of what each is told is left to the reader.
std::vector<std::string> unsupported_figures(std::string_view text, std::string_view reference);
std::vector<std::string> unsupported_figures(std::string_view text, const std::vector<Amount>& reference);

}
