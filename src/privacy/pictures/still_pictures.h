#pragma once

#include "domain/services/picture_search.h"
#include "privacy/pictures/still_reading.h"

namespace vellamor::privacy
{

// Searches pictures that leave as they are, such as those of slides. Each is read once as long as the program
// runs, whatever shows it.
class StillPictures final : public PictureSearch
{
public:
    StillPictures(AppContext& context, std::shared_ptr<PictureReader> reader,
                  std::shared_ptr<const Scanner> scanner)
        : context(context), reader(std::move(reader)), scanner(std::move(scanner))
    {
    }

    // Keeps what is found. Gives those that couldn't be read, or not wholly. While a recording runs, only
    // those are known that were read before.
    std::vector<std::string> keep_findings(const ScanSubject& subject,
                                           const std::vector<std::string>& pictures);

    UnsearchedReason why_unsearched(const std::string& path) override;

private:
    // On light ground and, where one sees through it, on dark.
    using Reading = std::shared_future<StillReading>;

    Reading begin(const std::string& path);
    std::vector<ScannedFinding> find(const ScanSubject& subject, const std::string& path,
                                     const std::vector<PictureText>& texts) const;
    UnsearchedReason why_unread(const std::string& path) const;

    AppContext& context;
    const std::shared_ptr<PictureReader> reader;
    const std::shared_ptr<const Scanner> scanner;
    std::mutex mutex;
    // By what the file holds: it may be replaced under its name.
    std::map<std::string, Reading> readings;
    // By the path under which they were last asked for.
    std::map<std::string, UnsearchedReason> reasons;
};

}
