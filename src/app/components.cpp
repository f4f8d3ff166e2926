#include "app/components.h"

#include "core/methods.h"
#include "privacy/component.h"

namespace vellamor
{

void register_components(AppContext& context, Router& router)
{
    using Register = void (*)(AppContext&, Router&);
    constexpr Register components[] = {
        register_core,
        register_privacy,
    };
    for (const Register component : components)
        component(context, router);
}

}
