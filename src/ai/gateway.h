#pragma once

#include "ai/judgement.h"
#include "domain/services/ai_gateway.h"

namespace vellamor::ai
{

class Service;
struct Question;

class Gateway final : public AiGateway
{
public:
    Gateway(AppContext& context, std::shared_ptr<Keys> keys, std::shared_ptr<PendingRequests> pending)
        : context(context), keys(std::move(keys)), pending(std::move(pending))
    {
    }

    std::optional<ProviderSummary> route(AiTask task) override;
    AiResponse execute(const std::string& token, const JobHandle& job = {}) override;
    AiResponse send_covered(AiRequest request, const JobHandle& job = {}) override;
    bool cancel(const std::string& token) override;

    // To this provider, whoever serves the task.
    PendingAiRequest prepare_for(const Provider& provider, AiRequest request, std::any request_context = {});

    // For as long as the program runs. To be run in the background.
    void forget_requests_in_time(const std::stop_token& stop);

private:
    // A batch takes its time and costs less.
    enum class Road { CHAT, BATCH };

    void forget_old_requests();
    PendingAiRequest keep(AiRequest request, std::any request_context) override;
    std::any take(const std::string& token, const std::type_info& type) override;

    AiResponse send(const std::string& token, const JobHandle& job, Road road);
    AiResponse ask(const PreparedRequest& prepared, const Judgement& judgement, Road road,
                   const std::stop_token& stop);
    void require_sendable(const PreparedRequest& prepared, const Judgement& judgement);
    std::string require_consent(const PreparedRequest& prepared, const AiRequestPreview& preview);

    AppError cut_off(const PreparedRequest& prepared, const Prompt& prompt);

    AppContext& context;
    const std::shared_ptr<Keys> keys;
    const std::shared_ptr<PendingRequests> pending;
    std::mutex mutex;
    // By the digest of a request whose answer broke off.
    std::map<std::string, std::uint32_t> needed_room;
};

}
