#pragma once

#include "core/store/database.h"
#include "domain/records/export_scans.h"
#include "privacy/scanner.h"

namespace vellamor::privacy
{

// The texts that the program itself drew into a video. They are judged as texts of the edit, so what is read
// of them in the picture is no news: but only as long as all the data in such a text is known of the edit. It
// may have been changed since.
class BurnedTexts
{
public:
    BurnedTexts(Queries& database, const Scanner& scanner, const ScanExportArgs& export_args);

    // Whether data that was read at this moment, or an interval before or after it, is part of such a text.
    bool hold(std::int64_t at_ns, std::int64_t interval_ns, std::string_view data) const;

private:
    struct Text {
        TimeRange range;
        std::string key;
    };

    std::vector<Text> texts;
};

}
