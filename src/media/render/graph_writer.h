#pragma once

#include "domain/records/frame.h"
#include "domain/sessions/timeline.h"
#include "domain/timeline/layout.h"
#include "media/render/expressions.h"
#include "media/render/graph.h"

#include <fmt/format.h>

namespace vellamor::media
{

// A piece in the format in which it is drawn.
struct Draft {
    const EditDecisionList& edl;
    const ExportSettings& settings;
    const Material& material;
    const Grid frames{settings.fps};
    // In pictures.
    const std::int64_t length = frames.at(edl.duration_ns);
    const Frame frame = {settings.width, settings.height};
    const Frame list_frame = {edl.width, edl.height};
    const timeline::Layout layout = timeline::layout(frame, sessions::screen_size(material.session));
    const timeline::Layout list_layout =
        timeline::layout(list_frame, sessions::screen_size(material.session));
};

// Writes a graph chain by chain. The streams between them are known by their labels: "[v3]".
class GraphWriter
{
public:
    // Of what the input brings: "[3:".
    std::string read(const Track& track, const TimeRange& source)
    {
        graph.inputs.push_back({&track, source});
        return fmt::format("[{}:", graph.inputs.size() - 1);
    }

    std::string new_label() { return fmt::format("[s{}]", ++streams); }

    // Returns the label of what comes out.
    std::string add(std::string_view inputs, std::string_view filters)
    {
        std::string label = new_label();
        add(inputs, filters, label);
        return label;
    }

    void add(std::string_view inputs, std::string_view filters, std::string_view outputs)
    {
        graph.filters +=
            fmt::format("{}{}{}{}", graph.filters.empty() ? "" : ";\n", inputs, filters, outputs);
    }

    FilterGraph graph;

private:
    std::size_t streams = 0;
};

// The recorded pictures, one above the other, without what the masks hide.
std::string add_pictures(GraphWriter& writer, const Draft& draft);
// Ends in [aout].
void add_sound(GraphWriter& writer, const Draft& draft);

}
