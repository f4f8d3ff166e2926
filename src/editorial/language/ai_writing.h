#pragma once

#include "domain/records/profiles.h"
#include "domain/records/sources.h"
#include "domain/services/ai_gateway.h"

#include <boost/json/object.hpp>

// What requests for a text have in common, whatever is to be written.
namespace vellamor::editorial
{

// "Voz del autor: …", with a line's end.
std::string voice_line(const BrandVoice& voice);

// A source as something to work with.
UntrustedSection source_section(const SourceRecord& source, bool with_abstract);

// Forms of answers. They say nothing of lengths and counts: services don't keep to them, and an answer that
// was paid for would be lost because a line is a letter too long.
Json object_schema(boost::json::object properties, boost::json::array required);
Json list_schema(Json items);
Json one_of(const std::vector<std::string>& choices);
// The answer may name these sources and no others.
Json citations_schema(const std::vector<std::string>& source_ids);

// Dots and dashes alone are nothing that anybody could use.
bool has_words(std::string_view text);
// Nor is the text that was to be rewritten, as it was. Fails if it is that.
void require_rewritten(std::string_view text, std::string_view original);

// The answer in its form, or the error that the feature has for one that isn't.
template <class Out>
Out read_answer(const AiResponse& response, AppError (*discarded)(std::string detail))
{
    try {
        return from_value<Out>(response.output.value_or(Json()));
    } catch (const JsonError& failure) {
        throw discarded(failure.what());
    }
}

}
