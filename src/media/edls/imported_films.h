#pragma once

#include "core/context.h"

// Films that were imported before anybody looked at how they are kept: those of telephones were taken for as
// wide as they are high, and their pieces showed an enlarged part of them.
namespace vellamor::media
{

// Notes down how the films of the recording are to be seen. Pieces that showed them wrongly show them
// rightly from then on, and have to be looked at again. Does nothing for all others, nor for films that can't
// be read now.
void look_at_films(AppContext& context, const std::string& session_id);
void look_at_all_films(AppContext& context);

}
