#pragma once

#include "core/context.h"
#include "domain/records/reviews.h"

#include <set>

// By what this installation knows its own signatures again.
namespace vellamor::evidence
{

// Over all that the event says of itself, but for its note and its sources.
std::string review_signature(const std::string& key, const ReviewEvent& event);

// May wait for the user to unlock the keychain, and has no place in a transaction.
class SigningKeys
{
public:
    // Whoever leaves the keychain locked is asked again after the pause only.
    explicit SigningKeys(AppContext& context, std::chrono::seconds pause = {})
        : context(context), pause(pause)
    {
    }

    // Fails when the keychain can't be read and no file stands in for it: nobody can tell then what is valid.
    bool have_signed(const ReviewEvent& event) const;

    // The one to sign with. The first call makes it.
    std::string get();

    AppContext& context;

private:
    struct Keychain;

    Patience patience() const;
    Keychain read_keychain() const;
    std::string make(bool is_keychain_open) const;

    const std::chrono::seconds pause;
    // Two first signatures at once get one key.
    WriterQueue making;
    mutable std::mutex mutex;
    mutable std::set<std::string> valid_signatures;
    mutable std::optional<AppError> refusal;
    mutable Deadline ask_again_at = {};
};

}
