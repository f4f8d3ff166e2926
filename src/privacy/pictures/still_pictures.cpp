/*
 * Reads the text in still pictures with the help of ffmpeg and a PictureReader, and keeps what the
 * scanner finds in it. Each picture is read on a thread of its own and remembered by the hash of
 * its content, so the same content under another path shares one reading. A search begins all its
 * pictures first, then waits for them one by one and writes the findings in one transaction. A
 * picture that fails doesn't stop the others: its path is given back and the reason kept. The
 * mutex guards both the readings and the reasons.
 */
#include "privacy/pictures/still_pictures.h"

#include "core/hash.h"
#include "core/process/ffmpeg.h"
#include "core/process/picture_stream.h"
#include "core/store/store.h"
#include "privacy/findings.h"

#include <spdlog/spdlog.h>

#include <set>

#include <fcntl.h>

namespace vellamor::privacy
{

namespace
{

// A photo needs no more dots than a page that was scanned. What one sees through may lie on anything: above
// on white paper, below on black. Without yuva420p, drawbox brings ffmpeg down on pictures with transparency.
constexpr std::string_view ON_LIGHT_AND_DARK =
    "scale='min(2400,iw)':'min(2400,ih)':force_original_aspect_ratio=decrease,format=yuva420p,"
    "split=4[upper][lower][light][dark];"
    "[light]drawbox=color=white:t=fill:replace=1[white];[dark]drawbox=color=black:t=fill:replace=1[black];"
    "[white][upper]overlay[on_white];[black][lower]overlay[on_black];[on_white][on_black]vstack";

// One, or two when it shows something else on white than on black.
std::vector<GreyPicture> grey_pictures(const std::filesystem::path& path, const std::stop_token& stop)
{
    // The filter stacks the two grounds into one frame: the upper half lies on white, the lower on
    // black. Only the first frame is taken.
    auto both =
        PictureStream({.input = file_input_args(path), .filter = std::string(ON_LIGHT_AND_DARK)}).next(stop);
    if (!both)
        throw AppError(ErrorCode::INTEGRITY, "El archivo no contiene ninguna imagen.");
    const int height = both->height / 2;
    const std::size_t half = both->pixels.size() / 2;
    std::vector<GreyPicture> pictures = {{both->width, height, both->pixels.substr(0, half)}};
    if (std::string on_black = both->pixels.substr(half); on_black != pictures.front().pixels)
        pictures.push_back({both->width, height, std::move(on_black)});
    return pictures;
}

template <typename Result>
bool has_failed(const std::shared_future<Result>& reading)
{
    // A reading still under way doesn't count as failed, so whoever asks meanwhile waits for the
    // same one.
    if (reading.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return false;
    try {
        reading.get();
        return false;
    } catch (const std::exception&) {
        return true;
    }
}

bool overlap(const NormRect& one, const NormRect& other)
{
    // Places that only touch at an edge don't overlap.
    return one.x < other.x + other.w && other.x < one.x + one.w && one.y < other.y + other.h &&
           other.y < one.y + one.h;
}

}

StillPictures::Reading StillPictures::begin(const std::string& path)
{
    // The file is hashed before the lock is taken, so a long one doesn't hold up others.
    const std::string digest = sha256_file(context.folders.open(path, O_RDONLY), context.closing);
    const std::lock_guard lock(mutex);
    // A good reading is given even without a reader or during a recording, as both are checked
    // only afterwards. A failed one is begun anew and replaced. The lock stays until the new one
    // is stored, so two callers can't begin the same content twice.
    const auto known = readings.find(digest);
    if (known != readings.end() && !has_failed(known->second))
        return known->second;
    if (!reader->is_available())
        throw AppError(ErrorCode::NOT_FOUND, "falta Tesseract");
    if (context.recording_active)
        throw AppError(ErrorCode::CONFLICT, "hay una grabación en curso");
    // The path is authorized here, on the caller's thread, and what that throws comes out of
    // begin. The new thread uses this object; the last future of std::async waits for its thread
    // when destroyed, and readings goes before reader.
    const auto read = [this, file = context.folders.authorize_path(path)] {
        StillReading all;
        for (const GreyPicture& picture : grey_pictures(file, context.closing)) {
            StillReading read = read_still(*reader, picture, context.closing);
            std::ranges::move(read.texts, std::back_inserter(all.texts));
            all.is_whole &= read.is_whole;
        }
        return all;
    };
    return readings.insert_or_assign(digest, std::async(std::launch::async, read).share()).first->second;
}

UnsearchedReason StillPictures::why_unsearched(const std::string& path)
{
    const std::lock_guard lock(mutex);
    const auto reason = reasons.find(path);
    return reason == reasons.end() ? UnsearchedReason::FAILED : reason->second;
}

UnsearchedReason StillPictures::why_unread(const std::string& path) const
{
    // Goes by how things stand now, not by the exception. The order counts: a missing file is
    // named as such even when there is no reader either.
    std::error_code unreachable;
    if (!std::filesystem::is_regular_file(path, unreachable))
        return UnsearchedReason::MISSING;
    if (!reader->is_available())
        return UnsearchedReason::NO_READER;
    return context.recording_active ? UnsearchedReason::RECORDING : UnsearchedReason::FAILED;
}

std::vector<ScannedFinding> StillPictures::find(const ScanSubject& subject, const std::string& path,
                                                const std::vector<PictureText>& texts) const
{
    std::vector<ScannedFinding> found;
    for (const PictureText& picture : texts)
        for (const DetectorMatch& match : scanner->matches(picture.text)) {
            const NormRect place = place_of(picture, match);
            // More than one reading may have it.
            const bool is_known = std::ranges::any_of(found, [&](const ScannedFinding& known) {
                return known.finding.category == match.rule->category &&
                       overlap(std::get<PictureLocation>(known.finding.location).rect, place);
            });
            // The first reading keeps all its legible matches, even overlapping ones. Later
            // readings add only what has no overlapping finding of the same category yet.
            if (!is_legible(picture, match) || (is_known && &picture != &texts.front()))
                continue;
            found.push_back(scanner->finding_of(subject, picture.text, match, PictureLocation{path, place}));
            found.back().finding.detector = "ocr";
        }
    return found;
}

std::vector<std::string> StillPictures::keep_findings(const ScanSubject& subject,
                                                      const std::vector<std::string>& pictures)
{
    PictureFindings searched;
    std::vector<std::string> unsearched;
    // Takes the mutex, so it must not be called while that is held.
    const auto note_unsearched = [&](const std::string& path, UnsearchedReason reason) {
        unsearched.push_back(path);
        const std::lock_guard lock(mutex);
        reasons.insert_or_assign(path, reason);
    };
    const auto note_unread = [&](const std::string& path, const std::exception& failure) {
        spdlog::info("una imagen queda sin leer: {}", failure.what());
        searched.unread.push_back(path);
        note_unsearched(path, why_unread(path));
    };
    std::map<std::string, Reading> begun;
    // The set drops duplicates. All are begun before any is waited for, so they can run at the
    // same time.
    for (const std::string& path : std::set(pictures.begin(), pictures.end()))
        try {
            begun.emplace(path, begin(path));
        } catch (const std::exception& failure) {
            note_unread(path, failure);
        }
    std::vector<ScannedFinding> found;
    for (const auto& [path, reading] : begun)
        try {
            std::ranges::move(find(subject, path, reading.get().texts), std::back_inserter(found));
            if (!reading.get().is_whole)
                note_unsearched(path, UnsearchedReason::PARTLY);
        } catch (const std::exception& failure) {
            note_unread(path, failure);
        }
    // Old picture findings call for a write even when nothing is found now, as they may have to be
    // replaced by none. The type is compared as well, since the query asks by id alone.
    const auto is_in_picture = [&](const PrivacyFinding& finding) {
        return finding.subject_type == subject.type &&
               std::holds_alternative<PictureLocation>(finding.location);
    };
    // Most of what leaves has no pictures, and is searched with every word that somebody writes.
    if (!found.empty() ||
        std::ranges::any_of(store::list_by<PrivacyFinding>(context, "subject_id", subject.id), is_in_picture))
        context.database.write([&](Transaction& transaction) {
            replace_findings(context, transaction, subject, searched, found);
        });
    return unsearched;
}

}
