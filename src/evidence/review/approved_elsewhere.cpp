#include "evidence/review/approved_elsewhere.h"

#include "core/store/store.h"
#include "domain/services/restore_listener.h"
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

// Signatures of another computer are about to come in. Whoever can't open a keychain then couldn't tell
// whether it holds the key of them, and no piece could be reviewed: a computer that has never signed makes
// its key before.
class KeyMaker final : public RestoreListener
{
public:
    explicit KeyMaker(std::shared_ptr<SigningKeys> keys) : keys(std::move(keys)) {}

    void before_restore(Queries&) override
    {
        if (!keys->context.database.query_first<int>("SELECT 1 FROM review_events LIMIT 1"))
            keys->get();
    }

private:
    const std::shared_ptr<SigningKeys> keys;
};

}

void offer_signatures(const std::shared_ptr<SigningKeys>& keys)
{
    keys->context.services.provide<Signatures>(std::make_shared<KnownSignatures>(keys));
    keys->context.services.provide<RestoreListener>(std::make_shared<KeyMaker>(keys));
}

}
