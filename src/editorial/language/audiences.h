#pragma once

#include "domain/records/pieces.h"

namespace vellamor::editorial
{

// As titles, files and requests to an AI say it.
inline std::string_view audience_name(Audience audience)
{
    constexpr std::string_view NAMES[] = {"Público general", "Pacientes", "Residentes", "Especialistas",
                                          "Investigadores",  "Prensa",    "Congreso"};
    return entry_of(NAMES, audience);
}

}
