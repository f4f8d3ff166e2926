#include "evidence/review/signature.h"

#include "core/hash.h"
#include "core/id.h"
#include "core/text.h"

namespace vellamor::evidence
{

namespace
{

const std::string NAME = "evidence.review_signing_key";
constexpr std::size_t SHORTEST = 32;

std::filesystem::path key_file(const AppContext& context)
{
    return context.paths.root / "revision-firma.key";
}

std::optional<std::string> usable(std::string key)
{
    return key.size() < SHORTEST ? std::nullopt : std::optional(std::move(key));
}

std::optional<std::string> key_in_file(const AppContext& context)
{
    const auto path = key_file(context);
    if (!std::filesystem::exists(path))
        return std::nullopt;
    return usable(std::string(text::trim(read_file(path))));
}

// Part of every signature.
std::string_view signed_name(ReviewDecision decision)
{
    constexpr std::string_view NAMES[] = {"Approved", "ChangesRequested", "Excluded"};
    return entry_of(NAMES, decision);
}

}

std::string review_signature(const std::string& key, const ReviewEvent& event)
{
    return hmac_sha256(key, fmt::format("{}|{}|{}|{}|{}", event.piece_id, signed_name(event.decision),
                                        event.content_hash, event.signed_at, event.reviewer_name));
}

struct SigningKeys::Keychain {
    std::optional<std::string> key;
    std::optional<AppError> failure;
};

Patience SigningKeys::patience() const
{
    constexpr std::chrono::minutes LONGEST_WAIT{1};
    return {.stop = context.closing, .until = std::chrono::steady_clock::now() + LONGEST_WAIT};
}

SigningKeys::Keychain SigningKeys::read_keychain() const
{
    try {
        return {.key = usable(context.secrets->get(NAME, patience()).value_or("")), .failure = {}};
    } catch (const AppError& failure) {
        // A locked keychain is no empty one: with another key, all that was ever signed would be void.
        if (context.closing.stop_requested() ||
            (!key_in_file(context) &&
             context.database.query_first<int>("SELECT 1 FROM review_events LIMIT 1")))
            throw;
        return {.key = {}, .failure = failure};
    }
}

bool SigningKeys::have_signed(const ReviewEvent& event) const
{
    const std::string seen = to_json(event);
    {
        const std::lock_guard lock(mutex);
        if (valid_signatures.contains(seen))
            return true;
        if (refusal && std::chrono::steady_clock::now() < ask_again_at)
            throw AppError(*refusal);
    }
    const auto is_right = [&](const std::optional<std::string>& key) {
        return key && review_signature(*key, event) == event.signature;
    };
    try {
        const bool is_valid = is_right(key_in_file(context)) || is_right(read_keychain().key);
        const std::lock_guard lock(mutex);
        if (is_valid)
            valid_signatures.insert(seen);
        return is_valid;
    } catch (const AppError& failure) {
        const std::lock_guard lock(mutex);
        refusal = failure;
        ask_again_at = std::chrono::steady_clock::now() + pause;
        throw;
    }
}

std::string SigningKeys::get()
{
    const WriterQueue::Turn turn(making);
    // What the file's key has signed can be checked while the keychain is locked.
    if (const auto key = key_in_file(context))
        return *key;
    const Keychain keychain = read_keychain();
    return keychain.key ? *keychain.key : make(!keychain.failure);
}

std::string SigningKeys::make(bool is_keychain_open) const
{
    const std::string key = random_hex(32);
    if (is_keychain_open) {
        try {
            context.secrets->set(NAME, key, patience());
            if (context.secrets->backend_id() == "os-keychain")
                return key;
        } catch (const AppError&) {
            // The file keeps it.
        }
    }
    write_file_atomic(key_file(context), key, 0600);
    return key;
}

}
