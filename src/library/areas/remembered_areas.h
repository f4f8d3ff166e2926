#pragma once

#include "library/areas/areas.h"

#include <mutex>

namespace vellamor::library
{

// The last answer about the areas. Every view of them asks again after each change of anything near them, and
// to compare what is stored takes a third of the time in which it is read and judged anew.
class RememberedAreas
{
public:
    AreasState state(AppContext& context);

private:
    struct Answer {
        std::vector<std::string> stored;
        AreasState state;
    };

    std::mutex mutex;
    std::shared_ptr<const Answer> last;
};

}
