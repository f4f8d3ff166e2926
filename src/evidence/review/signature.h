#pragma once

#include "core/context.h"
#include "domain/records/reviews.h"

// By what this installation knows its own signatures again.
namespace vellamor::evidence
{

// Over all that the event says of itself, but for its note and its sources.
std::string review_signature(const std::string& key, const ReviewEvent& event);

// May wait for the user to unlock the keychain, and has no place in a transaction.
class SigningKeys
{
public:
    explicit SigningKeys(AppContext& context) : context(context) {}

    // Fails when the keychain can't be read and no file stands in for it: nobody can tell then what is valid.
    bool have_signed(const ReviewEvent& event) const;

    // The one to sign with. The first call makes it.
    std::string get();

    AppContext& context;

private:
    struct Stored;

    Patience patience() const;
    Stored read() const;
    std::string make(const Stored& stored) const;

    // Two first signatures at once get one key.
    WriterQueue making;
};

}
