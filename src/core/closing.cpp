#include "core/closing.h"

#include "core/context.h"

namespace vellamor
{

std::stop_token stopped_by_closing(AppContext& context)
{
    const auto closing = std::make_shared<std::stop_source>();
    context.services.provide(std::make_shared<FinishWork>([closing](Deadline) { closing->request_stop(); }));
    return closing->get_token();
}

}
