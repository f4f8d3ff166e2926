#pragma once

#include "core/context.h"
#include "domain/records/edl_items.h"
#include "privacy/scanner.h"

namespace vellamor::privacy
{

struct SubjectArgs {
    std::string subject_type;
    std::string subject_id;
    std::optional<std::string> format;
};
RECORD(SubjectArgs, subject_type, subject_id, format)

// A mask that would hide a finding, on the recorded picture that shows it.
struct MaskProposal {
    std::string finding_id;
    std::string track_id;
    TimeRange range;
    MaskEffect effect{};
    std::vector<Keyframe> x;
    std::vector<Keyframe> y;
    std::vector<Keyframe> w;
    std::vector<Keyframe> h;
    bool needs_manual_review = true;
    std::string note;
    std::optional<std::string> format;
    std::optional<std::uint32_t> frame_width;
    std::optional<std::uint32_t> frame_height;
};
RECORD(MaskProposal, finding_id, track_id, range, effect, x, y, w, h, needs_manual_review, note, format,
       frame_width, frame_height)

// For all findings of a subject that wait for a decision.
std::vector<MaskProposal> mask_proposals(Queries& database, const SubjectArgs& args);

}
