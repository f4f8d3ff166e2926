#include "media/edls/methods.h"

#include "core/error.h"
#include "core/store/store.h"
#include "domain/records/arguments.h"
#include "domain/records/sessions.h"
#include "domain/sessions/click_log.h"
#include "domain/sessions/transcripts.h"
#include "domain/subtitle_script/visual_style.h"
#include "media/edls/auto_zoom.h"
#include "media/edls/cards.h"
#include "media/edls/catching_up.h"
#include "media/edls/citations.h"
#include "media/edls/creation.h"
#include "media/edls/imported_films.h"
#include "media/edls/palette.h"
#include "media/edls/storage.h"
#include "media/edls/subtitles.h"

namespace vellamor::media
{

namespace
{

EditDecisionList add_subtitles(AppContext& context, const EdlIdArg& args)
{
    return change_list(
        context, args.edl_id, "Subtítulos generados desde la transcripción",
        [](Transaction& transaction, EditDecisionList& edl) {
            const auto transcript = sessions::latest_transcript(transaction, edl.session_id);
            if (!transcript)
                throw AppError(ErrorCode::NOT_FOUND, "Esta sesión aún no tiene transcripción.")
                    .with_recovery(
                        "Transcribe la sesión (en la nube o con un modelo descargado) o escribe los "
                        "subtítulos a mano en la línea de tiempo.");
            fill_subtitles(edl, *transcript,
                           subtitle_script::author_style(transaction).visual.subtitle_style);
        });
}

}

void register_edl_methods(AppContext& context, Router& router)
{
    using namespace std::chrono_literals;
    context.repeat(5s, 1h, look_at_all_films);
    router.add("media.edl_create", create_list);
    router.add("media.edl_get",
               [](AppContext& context, const EdlIdArg& args) { return get_list(context, args.edl_id); });
    router.add("media.edl_for_piece", [](AppContext& context, const PieceArg& args) {
        return list_of_piece(context, args.piece_id);
    });
    router.add("media.edl_save", save_list);
    router.add("media.edl_keep", keep_list);
    router.add("media.edl_restore", restore_list);
    router.add("media.edl_subtitles", add_subtitles);
    router.add("media.pieces_behind", pieces_behind);
    router.add("media.edl_catch_up", catch_up);
    router.add("media.edl_auto_zoom", [](AppContext& context, const EdlIdArg& args) {
        return add_auto_zooms(context, args.edl_id);
    });
    router.add("media.edl_add_citation", add_citation);
    router.add("media.edl_add_card",
               [](AppContext& context, const IdArg& args) { return add_card(context, args.id); });
    router.add("media.clicks", [](AppContext& context, const SessionArg& args) {
        return sessions::read_clicks(context, store::get<RecordingSession>(context, args.session_id));
    });
    router.add("media.preview_palette", video_palette);
    router.add("media.preview_texts", preview_texts);
    router.add("media.subtitle_room", subtitle_room);
}

}
