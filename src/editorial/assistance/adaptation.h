#pragma once

#include "core/context.h"
#include "domain/records/scripts.h"
#include "editorial/publications/platforms.h"

namespace vellamor::editorial
{

// A script as the text of one network: one item, or those of a thread.
struct PlatformAdaptation {
    std::string platform;
    std::string label;
    std::vector<std::string> items;
    std::vector<std::uint32_t> char_counts;
    std::uint32_t limit = 0;
    bool over_limit = false;
    std::vector<std::string> warnings;
    // Those among them that ask for something to be done.
    std::vector<std::string> serious;
    std::vector<std::string> references;
    std::vector<std::string> coi_statements;
    std::vector<std::string> source_block_ids;
};
RECORD(PlatformAdaptation, platform, label, items, char_counts, limit, over_limit, warnings, serious,
       references, coi_statements, source_block_ids)

// Takes what a script says to a network, with its sources and what the author has to declare. Nothing is ever
// shortened: what is too long is told.
class Adapter
{
public:
    Adapter(AppContext& context, const Script& script, const std::string& platform);

    // In the script's own words.
    PlatformAdaptation adapt() const { return adapt(own_text); }

    // In the words of whoever has written it anew.
    PlatformAdaptation adapt(std::string_view text) const;

    const PlatformTextSpec& platform() const { return spec; }

    // What references and declaration leave to the text of one item. 0 is no limit.
    std::uint32_t room() const;

private:
    std::string companions() const;
    std::vector<std::string> items_of(std::string_view text) const;

    PlatformTextSpec spec;
    PlatformAdaptation common;
    std::string own_text;
    std::string call_to_action;
};

// What the author has to declare where the script is published.
std::vector<std::string> script_conflicts(AppContext& context, const Script& script);

}
