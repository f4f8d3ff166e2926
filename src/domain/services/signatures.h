#pragma once

#include <string>
#include <vector>

namespace vellamor
{

// The component that reviews pieces offers it.
class Signatures
{
public:
    virtual ~Signatures() = default;

    // The pieces whose approval another installation has signed: here it doesn't count. May wait for the user
    // to unlock his keychain, and fails when he doesn't.
    virtual std::vector<std::string> pieces_approved_elsewhere() = 0;
};

}
