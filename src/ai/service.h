#pragma once

#include "ai/prompt.h"
#include "ai/providers.h"

// The protocols that providers speak. Nothing here sends anything.
namespace vellamor::ai
{

// What is asked, of whom, down to the last word.
struct Question {
    const AiRequest& request;
    const Provider& provider;
    const std::string& model;
    const Prompt& prompt;
};

class Service
{
public:
    virtual ~Service() = default;

    // How many tokens an answer may take, as it is told to the service. They are paid if it needs them.
    virtual std::uint32_t most_tokens(const Question& question) const = 0;
    // All of it but the user's permission.
    virtual EgressRequest message(const Question& question, const std::string& key) const = 0;
    // Of a reply that succeeded; not verified yet.
    virtual AiResponse answer(const Question& question, const Json& reply) const = 0;
    // Of a reply that didn't.
    virtual AppError refusal(const EgressResponse& response) const = 0;

    // What is told of a failure to send.
    virtual AppError failure(AppError error) const;
};

const Service& service_of(const Provider& provider);

const Service& anthropic();
const Service& chat_completions(AiProviderKind kind);
const Service& relay_service();

// The relay also takes requests for which nobody waits, and is asked for their answer later.
EgressRequest batch_message(const Question& question, const std::string& key);
EgressRequest batch_poll(const Question& question, const std::string& key, const std::string& batch_id);
// The reply to the chat request, or nothing while there is none yet.
std::optional<Json> batch_reply(const EgressResponse& response);

// What the protocols share.

std::uint32_t output_limit(const Question& question);
AiResponse chat_answer(const Json& reply, AiProviderKind kind, const std::string& model);

Json json_or_null(const EgressResponse& response);

struct HttpError {
    int first_status;
    int last_status;
    ErrorCode code;
    bool retryable;
    std::string_view message;
    std::string_view recovery;
};

// By the first line of the table that holds the status.
AppError error_from(std::span<const HttpError> table, int status, std::string detail);
AppError provider_refusal(std::string_view name, const EgressResponse& response);

}
