#pragma once

#include "core/context.h"
#include "core/jobs/job_kind.h"
#include "core/records/jobs.h"

namespace vellamor::library
{

struct NoveltiesRefreshArgs {
    std::optional<std::string> focus_area_id;
    // Asks also what has been asked lately, or has failed.
    bool force = false;
};
RECORD(NoveltiesRefreshArgs, focus_area_id, DEFAULTED(force))

struct NoveltiesOutcome {
    std::uint32_t ok = 0;
    std::uint32_t failed = 0;
    std::uint32_t skipped = 0;
    std::uint32_t rate_limited = 0;
    // Nobody could be asked.
    bool offline = false;
    std::uint32_t new_items = 0;
    std::vector<std::string> messages;
};
RECORD(NoveltiesOutcome, ok, failed, skipped, rate_limited, offline, new_items, messages)

inline constexpr const char* AUTO_NOVELTIES = "library.novelties.auto_refresh";
inline constexpr std::string_view NOVELTIES_NOTE =
    "Las búsquedas solo se ejecutan con la aplicación abierta y con conexión. Que no aparezcan novedades no "
    "significa "
    "que no haya nueva evidencia: fíjate en la fecha de la última consulta de cada estrategia.";

inline constexpr JobKind<NoveltiesRefreshArgs, NoveltiesOutcome> REFRESH_NOVELTIES = {
    "library.novelties_refresh", JobClass::NETWORK};

// Runs the searches of the author's areas, and keeps what they find.
NoveltiesOutcome refresh_novelties(AppContext& context, const JobHandle& job,
                                   const NoveltiesRefreshArgs& args);

Job queue_novelties_refresh(AppContext& context, const NoveltiesRefreshArgs& args);
// Asks what hasn't been asked for long, unless the author wants to do so by hand.
void refresh_novelties_if_due(AppContext& context);

}
