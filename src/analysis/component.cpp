#include "analysis/component.h"

#include "analysis/clip_methods.h"

namespace vellamor::analysis
{

void register_component(AppContext& context, Router& router)
{
    register_clip_methods(context, router);
}

}
