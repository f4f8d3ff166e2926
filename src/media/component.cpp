#include "media/component.h"

#include "media/assistant/methods.h"
#include "media/edls/methods.h"
#include "media/exports/methods.h"
#include "media/render/methods.h"
#include "media/sessions/methods.h"

namespace vellamor::media
{

void register_component(AppContext& context, Router& router)
{
    register_session_methods(context, router);
    register_edl_methods(context, router);
    register_assistant_methods(context, router);
    register_render_methods(context, router);
    register_export_methods(context, router);
}

}
