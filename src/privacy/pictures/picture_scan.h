#pragma once

#include "privacy/pictures/picture_changes.h"
#include "privacy/pictures/picture_reader.h"
#include "privacy/pictures/unread_looks.h"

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
    // Gives the pictures of a stretch of the video once more, so many milliseconds apart.
    using Use = std::function<void(std::int64_t at_ns, const GreyPicture& picture)>;
    using PicturesAgain =
        std::function<void(const TimeRange& stretch, std::uint32_t every_ms, const Use& use)>;

    struct Options {
        ScanSubject subject;
        std::string track_id;
        std::uint32_t every_ms = 0;
        // Says of data that was read whether it may be set aside.
        std::function<bool(std::int64_t at_ns, std::string_view data)> is_discounted = {};
        // By which the intervals are counted: that of the video unless another is given.
        std::function<std::int64_t(std::int64_t at_ns)> clock = {};
        // Pictures that are read besides, in order of time.
        std::vector<std::int64_t> also_at = {};
    };

    PictureScan(PictureReader& reader, const Scanner& scanner, Options options, const std::stop_token& stop);
    ~PictureScan();

    // As many as look_every_ms says: one of them is read in every interval, and besides whatever would vanish
    // unread. All tell how long what was read stood there. Waits as long as enough others are being read.
    void add(std::int64_t at_ns, GreyPicture picture);

    // Once all were added: what was found, each with the places at which it was seen. What moves is followed
    // from picture to picture.
    std::vector<ScannedFinding> findings(const PicturesAgain& again);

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

    // What was read once or more often of one thing, and where it was in the meantime.
    struct Stay {
        std::vector<const Seen*> seen;
        std::vector<FrameTrackPoint> points;
    };

    void read(std::int64_t at_ns, GreyPicture picture);
    std::vector<Seen> all_seen();
    std::vector<Stay> follow(const std::vector<Seen>& seen, const PicturesAgain& again) const;
    std::vector<TimeRange> changing(const std::vector<Seen>& seen) const;
    bool join(Stay& before, const Stay& next) const;
    ScannedFinding finding_of(const Stay& stay) const;

    PictureReader& reader;
    const Scanner& scanner;
    const Options options;
    const std::int64_t interval_ns;
    std::stop_source stop;
    const std::stop_callback<std::function<void()>> on_stop;
    const std::size_t most_at_a_time;
    std::unordered_map<std::string, std::size_t> readings_by_picture;
    std::vector<std::shared_future<PictureText>> readings;
    std::vector<Moment> moments;
    PictureChanges changes;
    UnreadLooks unread;
    std::optional<std::int64_t> last_interval;
    std::size_t next_also = 0;
    std::int64_t last_ns = 0;
    GreyPicture last;
};

}
