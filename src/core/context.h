#pragma once

#include "core/database.h"
#include "core/events.h"
#include "core/paths.h"
#include "core/secrets.h"

namespace vellamor
{

// What every operation receives: the services of the core, and through them those that components offer each
// other. Opened once, before anything else.
class AppContext
{
public:
    struct Options {
        std::filesystem::path data_dir;
        std::shared_ptr<SecretStore> secrets = std::make_shared<KeychainStore>();
    };

    explicit AppContext(Options options);

    const DataPaths paths;
    Database database;
    EventBus events;
    const std::shared_ptr<SecretStore> secrets;
};

}
