#include "slides/images/methods.h"

#include "slides/images/images.h"

namespace vellamor::slides
{

void register_images(AppContext& context, Router& router, const std::shared_ptr<Uploads>& uploads)
{
    remove_half_written_images(context);
    router.add("slides.images", list_images);
    router.add("slides.image_begin", [uploads](AppContext& context, const ImageUploadBeginArgs& args) {
        return begin_image(context, *uploads, args);
    });
    router.add("slides.image_commit", [uploads](AppContext& context, const UploadCommitArgs& args) {
        return import_image(context, *uploads->finish(args));
    });
}

}
