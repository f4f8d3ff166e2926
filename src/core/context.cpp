#include "core/context.h"

#include "core/migrations.h"

namespace vellamor
{

AppContext::AppContext(Options options)
    : paths(DataPaths::create(std::move(options.data_dir))), database(paths.db_path),
      secrets(std::move(options.secrets))
{
    migrate(database);
}

}
