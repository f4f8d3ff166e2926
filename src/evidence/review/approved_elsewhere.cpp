#include "evidence/review/approved_elsewhere.h"

#include "core/store/store.h"
#include "domain/services/signatures.h"
#include "evidence/review/reviewing.h"

namespace vellamor::evidence
{

namespace
{

class KnownSignatures final : public Signatures
{
public:
    explicit KnownSignatures(std::shared_ptr<SigningKeys> keys) : keys(std::move(keys)) {}

    std::vector<std::string> pieces_approved_elsewhere() override
    {
        std::vector<std::string> pieces;
        for (const std::string& piece :
             keys->context.database.query<std::string>("SELECT DISTINCT piece_id FROM review_events"))
            if (const auto event = latest_event(keys->context, piece);
                event && event->decision == ReviewDecision::APPROVED && !keys->have_signed(*event))
                pieces.push_back(piece);
        return pieces;
    }

private:
    const std::shared_ptr<SigningKeys> keys;
};

}

void offer_signatures(const std::shared_ptr<SigningKeys>& keys)
{
    keys->context.services.provide<Signatures>(std::make_shared<KnownSignatures>(keys));
}

}
