#pragma once

#include "core/store/database.h"

namespace vellamor
{

// For what lies outside the database and must fit what stands there.
class RestoreListener
{
public:
    virtual ~RestoreListener() = default;

    // The library is about to take the place of what is stored. What fails here leaves all as it is.
    virtual void before_restore(Queries& library) = 0;
};

}
