#pragma once

#include "core/context.h"
#include "privacy/findings.h"
#include "privacy/pictures/still_pictures.h"

namespace vellamor::privacy
{

// What others ask for: the page and all components. So it knows which text of a subject was searched last.
class TextSearch final : public TextScanner
{
public:
    TextSearch(AppContext& context, std::shared_ptr<const Scanner> scanner,
               std::shared_ptr<StillPictures> pictures);

    TextScanReport scan(const ScanSubject& subject, std::string_view text) override;
    void keep_findings(const ScanSubject& subject, std::string_view text) override;
    std::vector<std::string> keep_picture_findings(const ScanSubject& subject,
                                                   const std::vector<std::string>& pictures) override;

    TextScanReport scan(const ScanTextArgs& args);

private:
    struct Last {
        // Of the text whose findings are stored. Empty when nobody can tell.
        std::string fingerprint;
        int running = 0;
        bool has_overlapped = false;
    };

    Last& last_of(const ScanTextArgs& args) { return last[args.subject_type + ":" + args.subject_id]; }

    void forget();

    AppContext& context;
    const std::shared_ptr<const Scanner> scanner;
    const std::shared_ptr<StillPictures> pictures;
    std::mutex mutex;
    std::map<std::string, Last> last;
};

}
