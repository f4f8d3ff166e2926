#include "app/contracts.h"

#include "app/dev_methods.h"
#include "app/dialog_methods.h"
#include "core/temporary_folder.h"
#include "domain/records/events.h"

namespace vellamor::app
{

std::string page_contracts()
{
    const TemporaryFolder folder;
    Backend backend({.data_dir = folder.path()});
    register_dialogs(backend.router, {}, {}, {});
    add_dev_methods(backend);
    return backend.router.contracts(backend.context.jobs.result_types(),
                                    {&description<CoreEvent>, &description<DomainEvent>});
}

}
