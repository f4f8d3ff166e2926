#pragma once

#include <cstddef>
#include <string_view>

namespace vellamor::evidence
{

// What readers call a choice, of a table in the order in which the choices are declared.
template <class Choice, std::size_t count>
std::string_view label_of(const std::string_view (&labels)[count], Choice choice)
{
    return entry_of(labels, choice);
}

}
