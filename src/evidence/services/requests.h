#pragma once

#include "core/context.h"
#include "domain/records/sources.h"

namespace vellamor::evidence
{

// Where the services are; paths are put behind these as they stand.
struct Endpoints {
    std::string pubmed;
    std::string crossref;
    std::string openalex;
    std::string orcid;
};
RECORD(Endpoints, pubmed, crossref, openalex, orcid)

const Endpoints& default_endpoints();
Endpoints endpoints(Queries& database);

struct Question {
    SourceProvider service{};
    // Without the user's key.
    std::string url;
    std::string_view accept = "application/json";
};

AppError unreadable_answer(std::string_view service_name, std::string detail);
Json read_json(std::string_view service_name, const std::string& answer);

// Those that nobody has asked for again in three months. The guardian asks for each at least once a month.
void forget_old_answers(AppContext& context);

// The one road to the bibliographic services. What a service says again is not sent twice: it is asked
// whether the last answer still holds.
class Requests
{
public:
    explicit Requests(AppContext& context) : context(context) {}

    // What "read" makes of the answer, or nothing when the service has no such thing.
    template <class Read>
    auto ask(const Question& question, const Patience& patience, Read read)
        -> std::optional<std::invoke_result_t<Read, const std::string&>>
    {
        const auto answer = fetch(question, patience);
        if (!answer)
            return std::nullopt;
        auto result = read(answer->body);
        // One that nobody could read would come back for ever.
        keep(question, *answer);
        return result;
    }

    // For one service. A job waits as long as usual; anybody else is a user, who gets his answer within 20
    // seconds.
    Patience patience(const JobHandle& job) const;

    // Says whether there is a key now.
    bool set_key(std::string_view service_name, std::string_view key);

    AppContext& context;

private:
    struct Answer {
        std::string body;
        // Of a new one; without it there is nothing to ask by the next time.
        std::optional<std::string> etag;
        bool is_known = false;
    };

    std::optional<Answer> fetch(const Question& question, const Patience& patience);
    void keep(const Question& question, const Answer& answer);
    std::string key_of(SourceProvider service, const Patience& patience);

    std::mutex mutex;
    // Nobody is asked again to unlock a keychain that he has just left locked.
    Deadline silent_until = Deadline::min();
};

}
