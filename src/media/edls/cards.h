#pragma once

#include "core/context.h"
#include "domain/records/edls.h"

// Who only spoke has nothing to show. A card with the title does.
namespace vellamor::media
{

// Fails when a video of the piece would be black for most of its time, and offers the card.
void require_picture(const EditDecisionList& edl);

// Wherever the piece shows nothing.
EditDecisionList add_card(AppContext& context, const std::string& edl_id);

}
