#include "analysis/component.h"

#include "analysis/clips/methods.h"
#include "analysis/cuts/methods.h"
#include "analysis/prompter/methods.h"
#include "analysis/speech/methods.h"

namespace vellamor::analysis
{

void register_component(AppContext& context, Router& router)
{
    register_speech_methods(context, router);
    register_cut_methods(context, router);
    register_clip_methods(context, router);
    register_prompter_methods(context, router);
}

}
