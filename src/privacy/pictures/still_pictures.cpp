#include "privacy/pictures/still_pictures.h"

#include "core/hash.h"
#include "core/process/ffmpeg.h"
#include "core/process/picture_stream.h"
#include "core/store/store.h"
#include "privacy/findings.h"

#include <spdlog/spdlog.h>

#include <fcntl.h>

namespace vellamor::privacy
{

namespace
{

// What nobody sees through stands on white paper. A photo needs no more dots than a page that was scanned.
constexpr std::string_view AS_A_PAGE =
    "split[own][back];[back]drawbox=color=white:t=fill:replace=1[paper];[paper][own]overlay,"
    "scale='min(2400,iw)':'min(2400,ih)':force_original_aspect_ratio=decrease";

GreyPicture grey_picture(const std::filesystem::path& path, const std::stop_token& stop)
{
    auto picture =
        PictureStream({.input = file_input_args(path), .filter = std::string(AS_A_PAGE)}).next(stop);
    if (!picture)
        throw AppError(ErrorCode::INTEGRITY, "El archivo no contiene ninguna imagen.");
    return *std::move(picture);
}

bool has_failed(const std::shared_future<PictureText>& reading)
{
    if (reading.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return false;
    try {
        reading.get();
        return false;
    } catch (const std::exception&) {
        return true;
    }
}

}

StillPictures::Reading StillPictures::begin(const std::string& path)
{
    const std::string digest = sha256_file(context.folders.open(path, O_RDONLY), context.closing);
    const std::lock_guard lock(mutex);
    const auto known = readings.find(digest);
    if (known != readings.end() && !has_failed(known->second))
        return known->second;
    if (!reader->is_available())
        throw AppError(ErrorCode::NOT_FOUND, "falta Tesseract");
    if (context.recording_active)
        throw AppError(ErrorCode::CONFLICT, "hay una grabación en curso");
    const auto read = [this, file = context.folders.authorize_path(path)] {
        return reader->read_text(grey_picture(file, context.closing), context.closing, Haste::SOMEBODY_WAITS)
            .get();
    };
    return readings.insert_or_assign(digest, std::async(std::launch::async, read).share()).first->second;
}

std::vector<std::string> StillPictures::keep_findings(const ScanSubject& subject,
                                                      const std::vector<std::string>& pictures)
{
    PictureFindings searched;
    const auto note_unread = [&](const std::string& path, const std::exception& failure) {
        spdlog::info("una imagen queda sin leer: {}", failure.what());
        searched.unread.push_back(path);
    };
    std::map<std::string, Reading> begun;
    for (const std::string& path : pictures)
        try {
            if (!begun.contains(path))
                begun.emplace(path, begin(path));
        } catch (const std::exception& failure) {
            note_unread(path, failure);
        }
    std::vector<ScannedFinding> found;
    for (const auto& [path, reading] : begun)
        try {
            const PictureText& picture = reading.get();
            for (const DetectorMatch& match : scanner->matches(picture.text))
                if (is_legible(picture, match)) {
                    found.push_back(scanner->finding_of(subject, picture.text, match,
                                                        PictureLocation{path, place_of(picture, match)}));
                    found.back().finding.detector = "ocr";
                }
        } catch (const std::exception& failure) {
            note_unread(path, failure);
        }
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
    return searched.unread;
}

}
