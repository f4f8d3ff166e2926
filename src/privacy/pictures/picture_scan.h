#pragma once

#include "privacy/pictures/picture_changes.h"
#include "privacy/pictures/picture_reader.h"

namespace vellamor::privacy
{

inline constexpr std::string_view SAMPLING_NOTICE =
    "Solo se ha leído una imagen cada cierto tiempo: puede haber texto que se vea entre medias o que no se "
    "haya sabido leer. Revisa el vídeo completo antes de publicarlo.";

// Of what was asked for, as much as makes sense: one picture a second if nothing was.
std::uint32_t effective_interval_ms(const std::optional<std::uint32_t>& every_ms);

// How often a picture is needed for that.
std::uint32_t look_every_ms(std::uint32_t every_ms);

// Searches the pictures of one video for personal data. Several are read at a time, and none twice.
class PictureScan
{
public:
    struct Options {
        ScanSubject subject;
        std::string track_id;
        std::uint32_t every_ms = 0;
        // Says of data that was read whether it may be set aside.
        std::function<bool(std::int64_t at_ns, std::string_view data)> is_discounted = {};
    };

    PictureScan(PictureReader& reader, const Scanner& scanner, Options options, const std::stop_token& stop);
    ~PictureScan();

    // As many as look_every_ms says: one of them is read in every interval, and all tell how long what was
    // read stood there. Waits as long as enough others are being read.
    void add(std::int64_t at_ns, GreyPicture picture);

    // Once all were added: what was found, each with the stretch and the places at which it was seen. Where
    // it stood in one place, that has two points; between two places it may be anywhere.
    std::vector<ScannedFinding> findings();

    std::uint32_t pictures() const { return static_cast<std::uint32_t>(moments.size()); }

private:
    struct Seen {
        std::int64_t at_ns = 0;
        ScannedFinding finding;
        NormRect rect;
    };

    struct Moment {
        std::int64_t at_ns = 0;
        std::size_t reading = 0;
    };

    std::vector<Seen> seen_at(std::int64_t at_ns, const PictureText& picture,
                              const std::vector<DetectorMatch>& matches) const;
    bool is_still_there(const Seen& one, const Seen& next) const;
    ScannedFinding merged(const std::span<const Seen>& run) const;

    PictureReader& reader;
    const Scanner& scanner;
    const Options options;
    std::stop_source stop;
    const std::stop_callback<std::function<void()>> on_stop;
    const std::size_t most_at_a_time;
    std::unordered_map<std::string, std::size_t> readings_by_picture;
    std::vector<std::shared_future<PictureText>> readings;
    std::vector<Moment> moments;
    PictureChanges changes;
};

}
