#pragma once

#include "core/context.h"

namespace vellamor::projects
{

// A disk may come and go at any moment. To be asked again and again.
class DiskWatch
{
public:
    void look(AppContext& context);

private:
    // The folders of projects that lie elsewhere than in the data folder.
    std::map<std::string, bool> were_there;
};

}
