#pragma once

#include "domain/records/sources.h"

#include <string>
#include <string_view>

// What an abstract says of its own study, in Spanish or English.
namespace vellamor::evidence
{

// The service knows best. Where it doesn't tell, as with every new article, the abstract does: "We randomised
// 300 adults". Who speaks of the trials of others has made none.
EvidenceType design_of(const SourceRecord& source, std::string_view folded_abstract);

// The words by which the source says that its result is a first one: "pilot study", "post hoc". Else nothing.
std::string reservation_of(std::string_view text);

// What the study found, without what was known before, what was to be found out and how. Where the abstract
// has no headings, its sentences tell.
std::vector<std::string_view> found_by_study(std::string_view abstract_text);

// With what its abbreviations stand for: "cognitive behavioural therapy (CBT)" tells what CBT is.
class Abbreviations
{
public:
    explicit Abbreviations(std::string_view text);

    std::string written_out(std::string_view sentence) const;

private:
    std::vector<std::pair<std::string, std::string>> known;
};

// Names something only to say that nobody has looked at it: "Fractures were not assessed."
bool tells_what_was_not_studied(std::string_view sentence);

// All that it tells may be chance: "P=0.28", "hazard ratio 0.95; 95% CI 0.83 to 1.08".
bool is_insignificant(std::string_view sentence);
// Of what it gives the figures: "survival at" of "After a year, survival at 30 days was 11.2%".
std::string_view subject_of(std::string_view sentence);

// "We randomised 300 adults with asthma", but not "It fell more in people with high values".
bool tells_who_was_studied(std::string_view sentence);

// The people to whom the study was limited: "patients with type 2 diabetes". Else nothing.
std::string condition_of(std::string_view text);

}
