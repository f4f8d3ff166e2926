#pragma once

#include "core/store/database.h"

namespace vellamor
{

// For what lies outside the database and must fit what stands there.
class RestoreListener
{
public:
    virtual ~RestoreListener() = default;

    // Where the copy says of this computer what only this computer knows, such as the addresses of services.
    virtual void keep_what_is_here(Transaction&) {}

    // Its paths are still those of the folder that was copied.
    virtual void before_places_change(Transaction&) {}

    // The library is about to take the place of what is stored. What fails here leaves all as it is.
    virtual void before_restore(Queries&) {}
};

}
