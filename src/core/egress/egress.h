#pragma once

#include "core/egress/http_client.h"
#include "core/egress/pacing.h"
#include "core/egress/policy.h"
#include "core/jobs/job_handle.h"
#include "core/store/database.h"

namespace vellamor
{

// The only road out of the program: it judges every request, spaces and repeats it, and logs what became of
// it. Nobody else opens a connection, waits between attempts or keeps a log.
class EgressGate
{
public:
    struct Options {
        // This machine may then be sent everything. For the development server and tests.
        bool allow_loopback = false;
    };

    EgressGate(Database& database, const Options& options);

    // Once the database has its schema.
    void load_settings();

    // A whole reply is a result whatever its status, except for "too many requests", which only those who
    // send audio get to see. Ends within a second once a stop is asked for.
    EgressResponse send(const EgressRequest& request);

    struct Download {
        // There once it is whole and has the expected hash; what was there before stays until then.
        std::filesystem::path target;
        std::string sha256;
        JobHandle job = {};
    };

    // Cancelled with the job.
    void download(EgressRequest request, const Download& download);

    // For those who decide a refusal themselves: logs it, and returns the failure to throw.
    AppError refuse(const EgressRequest& request, EgressVerdict verdict);

    // What send() would refuse the request for as things are now. Sends and logs nothing.
    std::optional<AppError> objection_to(const EgressRequest& request) const;

    bool is_offline() const { return policy.is_offline(); }

    // Ends what is under way, too.
    void set_offline(bool offline);

    // Any host of an address that url::parse reads can be allowed. It keeps what it was allowed for before,
    // and loses only what it is removed for.
    void allow_host(std::string_view host, EgressCategory category);
    void remove_host(const std::string& host, EgressCategory category);

    std::vector<AllowedHost> allowed_hosts() const { return policy.allowed_hosts(); }

    // Newest first, at most 1000.
    std::vector<EgressLogEntry> recent_log(std::int64_t limit) const;

    // Vellamor Cloud, which relays AI texts and transcribes audio.
    const std::string& relay_address() const { return relay; }

    // Where speech models are downloaded from.
    const std::string& model_hub() const { return hub; }

private:
    class Sending;

    std::stop_token until_offline();
    void save_hosts();
    void log(const EgressRequest& request, EgressVerdict verdict, int status = 0);

    Database& database;
    EgressPolicy policy;
    Pacing pacing;
    HttpClient client;
    std::string relay;
    std::string hub;
    std::mutex mutex;
    // Asked to stop when the program goes offline, and then replaced.
    std::stop_source online;
};

}
