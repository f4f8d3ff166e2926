#include "library/health_days.h"

#include <algorithm>

namespace vellamor::library
{

namespace
{

struct Row {
    std::string_view slug;
    std::string_view name;
    std::uint32_t month;
    std::uint32_t day;
    std::uint32_t end_day = 0;
};

constexpr Row TABLE[] = {
    {"world-ntd-day", "Día Mundial de las Enfermedades Tropicales Desatendidas", 1, 30},
    {"world-leprosy-day", "Día Mundial contra la Lepra", 1, 30},
    {"world-hearing-day", "Día Mundial de la Audición", 3, 3},
    {"world-tb-day", "Día Mundial de la Tuberculosis", 3, 24},
    {"world-health-day", "Día Mundial de la Salud", 4, 7},
    {"world-chagas-disease-day", "Día Mundial de la Enfermedad de Chagas", 4, 14},
    {"world-immunization-week", "Semana Mundial de la Inmunización", 4, 24, 30},
    {"world-malaria-day", "Día Mundial del Paludismo", 4, 25},
    {"world-hand-hygiene-day", "Día Mundial de la Higiene de las Manos", 5, 5},
    {"world-no-tobacco-day", "Día Mundial Sin Tabaco", 5, 31},
    {"world-food-safety-day", "Día Mundial de la Inocuidad de los Alimentos", 6, 7},
    {"world-blood-donor-day", "Día Mundial del Donante de Sangre", 6, 14},
    {"world-drowning-prevention-day", "Día Mundial para la Prevención de los Ahogamientos", 7, 25},
    {"world-hepatitis-day", "Día Mundial contra la Hepatitis", 7, 28},
    {"world-breastfeeding-week", "Semana Mundial de la Lactancia Materna", 8, 1, 7},
    {"world-suicide-prevention-day", "Día Mundial para la Prevención del Suicidio", 9, 10},
    {"world-patient-safety-day", "Día Mundial de la Seguridad del Paciente", 9, 17},
    {"world-rabies-day", "Día Mundial contra la Rabia", 9, 28},
    {"world-mental-health-day", "Día Mundial de la Salud Mental", 10, 10},
    {"world-diabetes-day", "Día Mundial de la Diabetes", 11, 14},
    {"world-prematurity-day", "Día Mundial del Niño Prematuro", 11, 17},
    {"world-cervical-cancer-elimination-day",
     "Día Mundial de Acción para la Eliminación del Cáncer de Cuello Uterino", 11, 17},
    {"world-amr-awareness-week",
     "Semana Mundial de Concienciación sobre la Resistencia a los Antimicrobianos", 11, 18, 24},
    {"world-aids-day", "Día Mundial del Sida", 12, 1},
    {"international-day-of-persons-with-disabilities", "Día Internacional de las Personas con Discapacidad",
     12, 3},
    {"universal-health-coverage-day", "Día de la Cobertura Sanitaria Universal", 12, 12},
};

}

const std::vector<HealthDay>& health_days()
{
    static const std::vector<HealthDay> days = [] {
        std::vector<HealthDay> all;
        for (const Row& row : TABLE)
            all.push_back({.slug = std::string(row.slug),
                           .name = std::string(row.name),
                           .month = row.month,
                           .day = row.day,
                           .end_day = row.end_day == 0 ? std::nullopt : std::optional(row.end_day),
                           .source_url = "https://www.who.int/campaigns/" + std::string(row.slug),
                           .verified_on = "2026-11-21",
                           .organization = "Organización Mundial de la Salud (OMS)"});
        return all;
    }();
    return days;
}

std::vector<std::pair<std::chrono::sys_days, const HealthDay*>>
health_days_between(std::chrono::sys_days from, std::chrono::sys_days to)
{
    std::vector<std::pair<std::chrono::sys_days, const HealthDay*>> found;
    const std::chrono::year last = std::chrono::year_month_day(to).year();
    for (std::chrono::year year = std::chrono::year_month_day(from).year(); year <= last; ++year)
        for (const HealthDay& health_day : health_days()) {
            const std::chrono::year_month_day date(year, std::chrono::month(health_day.month),
                                                   std::chrono::day(health_day.day));
            if (date.ok() && std::chrono::sys_days(date) >= from && std::chrono::sys_days(date) <= to)
                found.emplace_back(date, &health_day);
        }
    std::ranges::stable_sort(found, {}, [](const auto& item) { return item.first; });
    return found;
}

}
