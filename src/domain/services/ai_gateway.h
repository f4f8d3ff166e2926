#pragma once

#include "core/context.h"
#include "domain/records/ai.h"

#include <any>

namespace vellamor
{

// The one way to an AI service. The AI component offers it; a feature prepares a text, the page shows it to
// the user, and with his permission the feature's second method sends it:
//
//     return gateway->prepare(request, ClipContext{session_id, sentences});
//
//     const auto [asked, answer] = ask_ai<ClipContext>(context, args.token);
class AiGateway
{
public:
    virtual ~AiGateway() = default;

    // The provider that serves the task, with its model for it; nothing when there is none to send to. Cheap
    // enough for every view that has a button.
    virtual std::optional<ProviderSummary> route(AiTask task) = 0;

    // Sends nothing. Request and context are kept in memory for ten minutes, and never elsewhere.
    PendingAiRequest prepare(AiRequest request) { return keep(std::move(request), {}); }

    // The context is what the feature needs again when the answer comes.
    template <class Context>
    PendingAiRequest prepare(AiRequest request, Context context)
    {
        return keep(std::move(request), std::make_any<Context>(std::move(context)));
    }

    // Gives the context once. Nothing when the token is unknown, used or expired, or another feature's.
    template <class Context>
    std::optional<Context> take(const std::string& token)
    {
        std::any context = take(token, typeid(Context));
        return context.has_value() ? std::optional(std::any_cast<Context>(std::move(context))) : std::nullopt;
    }

    // Sends what the user has allowed and returns the verified answer. A token that failed can be sent again.
    virtual AiResponse execute(const std::string& token, const JobHandle& job = {}) = 0;

    // For work that nobody waits for: sends what a standing permission covers, or fails.
    virtual AiResponse send_covered(AiRequest request, const JobHandle& job = {}) = 0;

    // Forgets the request with its context and findings, and ends its sending within a second. Says whether
    // it was being sent.
    virtual bool cancel(const std::string& token) = 0;

private:
    virtual PendingAiRequest keep(AiRequest request, std::any context) = 0;
    virtual std::any take(const std::string& token, const std::type_info& type) = 0;
};

// What the user knows the model of a provider by: those of Vellamor Cloud have codes (as
// ui/src/labels/ai.ts).
std::string model_name(const ProviderSummary& provider);

// Sends what the user has allowed, and returns what the feature kept for the answer beside it.
template <class Context>
std::pair<Context, AiResponse> ask_ai(AppContext& context, const std::string& token)
{
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway)
        throw AppError(ErrorCode::UNSUPPORTED, "Vellamor Cloud no está conectado.");
    auto asked = gateway->take<Context>(token);
    if (!asked)
        throw AppError(ErrorCode::NOT_FOUND, "La petición ha caducado o ya se ha usado.")
            .with_recovery("Vuelve a pedir las propuestas.");
    return {*std::move(asked), gateway->execute(token)};
}

}
