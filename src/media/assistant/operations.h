#pragma once

#include "core/describe.h"

namespace vellamor::media
{

// An edit as an AI or a rule words it. Nothing in it has been checked, its kind included; times count on the
// piece's timeline, and the references are the names that the piece's description gives.
struct Operation {
    std::string type;
    std::optional<double> start_ms;
    std::optional<double> end_ms;
    std::optional<std::string> reason;
    std::optional<std::string> title;
    std::optional<std::string> body;
    std::optional<std::string> variant;
    std::optional<std::string> style;
    std::optional<double> duration_ms;
    std::optional<std::vector<std::string>> words;
    std::optional<std::string> source_ref;
    std::optional<std::string> element_ref;
    std::optional<std::string> click_ref;
    std::optional<bool> focus;
    std::optional<bool> show_label;
    std::optional<double> scale;
};
RECORD(Operation, DEFAULTED(type), start_ms, end_ms, reason, title, body, variant, style, duration_ms, words,
       source_ref, element_ref, click_ref, focus, show_label, scale)

}
