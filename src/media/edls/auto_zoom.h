#pragma once

#include "core/context.h"
#include "domain/records/clicks.h"
#include "domain/records/edls.h"
#include "domain/records/frame.h"

namespace vellamor::media
{

// One zoom for each burst of clicks that the piece shows. The clicks come in the order of their times.
std::vector<EdlItem> zooms_from_clicks(const EditDecisionList& edl, const std::vector<ClickEvent>& clicks,
                                       const Frame& screen);

// In place of the automatic zooms that the list had.
EditDecisionList add_auto_zooms(AppContext& context, const std::string& edl_id);

}
