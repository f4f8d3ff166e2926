#include "privacy/edit_texts.h"

#include "core/store/record_watch.h"
#include "core/store/store.h"
#include "domain/leaving/leaving.h"
#include "domain/records/edls.h"

namespace vellamor::privacy
{

void watch_edit_texts(AppContext& context, const std::shared_ptr<TextScanner>& scanner)
{
    store::watch(context, {.name = "privacy.edit_texts",
                           .kinds = {&store::kind_of<EditDecisionList>()},
                           .look = [scanner](AppContext& context, EntityKind, const std::string& id) {
                               if (const auto edl = store::find<EditDecisionList>(context, id))
                                   leaving::search(*scanner, leaving::of_film(*edl));
                           }});
}

}
