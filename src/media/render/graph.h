#pragma once

#include "domain/records/clicks.h"
#include "domain/records/clock_sync.h"
#include "domain/records/exports.h"
#include "domain/records/visual_identity.h"

#include <string>
#include <vector>

namespace vellamor::media
{

// What a piece is made of beside its list.
struct Material {
    // Its pictures' tracks know their sizes.
    const RecordingSession& session;
    const std::optional<SessionSync>& sync;
    // In the order of their times.
    const std::vector<ClickEvent>& clicks;
    const VisualIdentity& visual;
};

struct FilterGraph {
    // A stretch of a track that ffmpeg reads as one input.
    struct Input {
        const Track* track = nullptr;
        TimeRange source;
    };

    struct File {
        std::string name;
        std::string text;
    };

    // In the order in which the filters number them.
    std::vector<Input> inputs;
    // For the folder in which ffmpeg runs, where the brand's fonts lie in FONTS_FOLDER.
    std::vector<File> files;
    // Ends in [vout] and [aout].
    std::string filters;
    bool has_texts = false;
};

inline constexpr std::string_view FONTS_FOLDER = "fuentes";

// How ffmpeg draws and mixes a piece in a format. Reads and writes nothing.
FilterGraph filter_graph(const EditDecisionList& edl, const ExportSettings& settings,
                         const Material& material);

}
