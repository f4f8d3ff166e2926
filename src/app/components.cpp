#include "app/components.h"

#include "core/methods.h"
#include "privacy/component.h"

namespace vellamor
{

void register_components(AppContext& context, Router& router)
{
    using Register = void (*)(AppContext&, Router&);
    // In the order of their start: core, privacy, ai, capture, media, analysis, evidence, editorial, library,
    // slides, brand.
    constexpr Register components[] = {
        register_core,
        register_privacy,
    };
    for (const Register component : components)
        component(context, router);
}

}
