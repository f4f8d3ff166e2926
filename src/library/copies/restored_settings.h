#pragma once

#include "core/store/database.h"

namespace vellamor::library
{

// Settings that belong to the work come with the copy. All others are habits of the computer on which it was
// made, such as what goes out by itself and where: those of this computer stay. The copy is attached under
// that name.
void restore_settings(Transaction& transaction);

// What the copy had otherwise, each as it continues "La copia tenía otra cosa en …".
std::vector<std::string> settings_left_out(Queries& database, Queries& copy);

}
