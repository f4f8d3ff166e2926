#pragma once

#include "core/context.h"
#include "domain/records/privacy.h"

// How much room the user's work takes, and what of it can go.
namespace vellamor::privacy
{

StorageReport storage_report(AppContext& context);

// Not while a job may be using what lies there.
CacheClearResult clear_cache(AppContext& context);

}
