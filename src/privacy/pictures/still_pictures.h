#pragma once

#include "privacy/pictures/picture_reader.h"

namespace vellamor::privacy
{

// Searches pictures that leave as they are, such as those of slides. Each is read once as long as the program
// runs, whatever shows it.
class StillPictures
{
public:
    StillPictures(AppContext& context, std::shared_ptr<PictureReader> reader,
                  std::shared_ptr<const Scanner> scanner)
        : context(context), reader(std::move(reader)), scanner(std::move(scanner))
    {
    }

    // Keeps what is found. Gives those that couldn't be read: nobody can, or their files are gone. While a
    // recording runs, only those are known that were read before.
    std::vector<std::string> keep_findings(const ScanSubject& subject,
                                           const std::vector<std::string>& pictures);

private:
    using Reading = std::shared_future<PictureText>;

    Reading begin(const std::string& path);

    AppContext& context;
    const std::shared_ptr<PictureReader> reader;
    const std::shared_ptr<const Scanner> scanner;
    std::mutex mutex;
    // By what the file holds: it may be replaced under its name.
    std::map<std::string, Reading> readings;
};

}
