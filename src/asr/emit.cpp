#include "asr/emit.h"

#include "core/json.h"

#include <cstdio>

namespace vellamor::asr
{

void emit(const AsrMessage& message)
{
    const std::string line = to_json(message) + "\n";
    std::fwrite(line.data(), 1, line.size(), stdout);
    std::fflush(stdout);
}

}
