#include "privacy/text_search.h"

#include "core/finally.h"

namespace vellamor::privacy
{

TextSearch::TextSearch(AppContext& context, std::shared_ptr<const Scanner> scanner,
                       std::shared_ptr<StillPictures> pictures)
    : context(context), scanner(std::move(scanner)), pictures(std::move(pictures))
{
    context.with_stored_data([this] { forget(); });
}

TextScanReport TextSearch::scan(const ScanSubject& subject, std::string_view text)
{
    return scanner->scan(subject, text);
}

void TextSearch::keep_findings(const ScanSubject& subject, std::string_view text)
{
    const ScanTextArgs args = {subject.type, subject.id, std::string(text), /*persist*/ true};
    const std::string fingerprint = scanner->fingerprint(text);
    {
        const std::lock_guard lock(mutex);
        if (last_of(args).fingerprint == fingerprint)
            return;
    }
    scan(args);
}

std::vector<std::string> TextSearch::keep_picture_findings(const ScanSubject& subject,
                                                           const std::vector<std::string>& paths)
{
    return pictures->keep_findings(subject, paths);
}

TextScanReport TextSearch::scan(const ScanTextArgs& args)
{
    if (!args.persist)
        return scan_text(context, *scanner, args);
    const std::string fingerprint = scanner->fingerprint(args.text);
    bool is_stored = false;
    {
        const std::lock_guard lock(mutex);
        Last& known = last_of(args);
        known.fingerprint.clear();
        known.has_overlapped = known.running++ > 0;
    }
    const Finally end([&] {
        const std::lock_guard lock(mutex);
        Last& known = last_of(args);
        --known.running;
        // Of two at once, either may have been the last to store what it found.
        if (is_stored && !known.has_overlapped)
            known.fingerprint = fingerprint;
    });
    TextScanReport report = scan_text(context, *scanner, args);
    is_stored = true;
    return report;
}

void TextSearch::forget()
{
    const std::lock_guard lock(mutex);
    for (auto& [subject, known] : last) {
        known.fingerprint.clear();
        known.has_overlapped = true;
    }
}

}
