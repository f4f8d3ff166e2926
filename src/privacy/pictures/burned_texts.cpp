#include "privacy/pictures/burned_texts.h"

#include "core/text.h"
#include "privacy/detector/words.h"

#include <algorithm>
#include <set>

namespace vellamor::privacy
{

namespace
{

std::string comparison_key(std::string_view text)
{
    return text::join(text::words(plain_latin(text)), "");
}

}

BurnedTexts::BurnedTexts(Queries& database, const Scanner& scanner, const ScanExportArgs& export_args)
{
    if (!export_args.edl_id || !export_args.burned_text)
        return;
    const ScanSubject edit{"edl", *export_args.edl_id};
    const auto fingerprints = database.query<std::string>(
        "SELECT fingerprint FROM privacy_finding_meta WHERE subject_type = ? AND subject_id = ?", edit.type,
        edit.id);
    const std::set<std::string> known(fingerprints.begin(), fingerprints.end());
    for (const auto& [range, text] : *export_args.burned_text)
        if (std::string key = comparison_key(text);
            !key.empty() && std::ranges::all_of(scanner.find(edit, text), [&](const ScannedFinding& found) {
                return known.contains(found.fingerprint);
            }))
            texts.push_back({range, std::move(key)});
}

bool BurnedTexts::hold(std::int64_t at_ns, std::int64_t interval_ns, std::string_view data) const
{
    const std::string key = comparison_key(data);
    return !key.empty() && std::ranges::any_of(texts, [&](const Text& text) {
        return text.range.start_ns <= at_ns + interval_ns && at_ns - interval_ns <= text.range.end_ns &&
               text.key.find(key) != std::string::npos;
    });
}

}
