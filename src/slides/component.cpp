#include "slides/component.h"

#include "core/uploads.h"
#include "slides/decks/deck_source.h"
#include "slides/decks/methods.h"
#include "slides/decks/moving.h"
#include "slides/exports/methods.h"
#include "slides/images/methods.h"

namespace vellamor::slides
{

void register_component(AppContext& context, Router& router)
{
    const auto uploads = std::make_shared<Uploads>(
        context.paths.root,
        UploadRules{.folder = "cache/laminas-subidas",
                    .most_open = 32,
                    .longest_pause = std::chrono::minutes(30),
                    .when_busy = "Espera a que terminen las exportaciones en curso y vuelve a intentarlo."});
    register_uploads(router, "slides", uploads);
    register_decks(router);
    register_images(context, router, uploads);
    register_exports(context, router, uploads);
    provide_deck_source(context);
    provide_deck_moves(context);
}

}
