#pragma once

#include "core/egress/audio_body.h"
#include "core/egress/response.h"
#include "core/records/egress.h"
#include "core/time.h"

#include <chrono>
#include <functional>
#include <stop_token>

namespace vellamor
{

struct TextBody {
    std::string content_type;
    std::string text;
};

// A record or any other value that can be written as JSON.
template <class T>
TextBody json_body(const T& value)
{
    return {"application/json", to_json(value)};
}

using Headers = std::vector<std::pair<std::string, std::string>>;
using FormFields = std::vector<std::pair<std::string, std::string>>;

// A form of plain fields and one audio file.
struct AudioForm {
    FormFields fields;
    AudioBody audio;
};

using EgressBody = std::variant<std::monostate, TextBody, AudioForm>;

// As the log tells them: the parts of a form count, what separates them doesn't.
std::int64_t size_of(const EgressBody& body);
std::optional<std::string> content_type_of(const EgressBody& body);

// One request to another machine, as a component writes it:
//
//     context.egress.send({.category = EgressCategory::BIBLIOGRAPHY,
//                          .origin = "evidence.pubmed",
//                          .url = url::with_parameters(base + "/esearch.fcgi", {{"db", "pubmed"}}),
//                          .headers = {{"accept", "application/json"}},
//                          .stop = job.token})
struct EgressRequest {
    EgressCategory category{};
    // Who sends, for the log: "evidence.pubmed".
    std::string origin;
    // GET without a body and POST with one, unless named.
    std::string method;
    std::string url;
    Headers headers;
    EgressBody body;
    // The user's decision that covers a text for an AI service, and the host for which it was made, as
    // url::parse gives it.
    std::optional<std::string> consent_id;
    std::string consent_host;
    // For each attempt, to the last byte of the reply. Unless named: 30 seconds, 2 minutes for a text, 3 for
    // audio, and none for a reply that is streamed, as long as something arrives every minute.
    std::optional<std::chrono::milliseconds> time_limit;
    // Nobody waits for the reply any longer than that: then it fails, even in the middle of an attempt.
    Deadline until = NEVER;
    // How often a GET or HEAD that failed is sent again. Others never are, as they may have been carried out.
    unsigned max_retries = 3;
    // A longer reply, once unpacked, is a failure. None for a reply that is streamed, unless named.
    std::optional<std::uint64_t> longest_reply;
    // Takes the body of a successful reply piece by piece; EgressResponse::body then stays empty. The
    // response that it is given holds the status and the headers.
    std::function<void(const EgressResponse& head, std::string_view piece)> sink;
    std::stop_token stop;
};

std::string method_of(const EgressRequest& request);

}
