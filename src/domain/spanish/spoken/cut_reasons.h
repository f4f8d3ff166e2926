#pragma once

#include "domain/spanish/spoken/shown_clip.h"

#include <optional>
#include <string>
#include <string_view>

namespace vellamor::spoken
{

// Whether it only may block, or must whatever else speaks for the cut.
enum class Weight { LIGHT, GRAVE, CERTAIN };

// What a cut does to a sentence, if it does mislead.
struct CutReason {
    std::string_view rule;
    Weight weight = Weight::LIGHT;
    std::string message;
    // However harmless the rest looks without it.
    bool is_always_told = false;
};

// The gravest one, if the cut does anything to what the clip says.
std::optional<CutReason> reason_against(const TimeRange& cut, const ShownClip& clip);

}
