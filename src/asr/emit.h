#pragma once

#include "domain/records/speech.h"

namespace vellamor::asr
{

// Writes the message as one line to the standard output, at once. Whether anybody reads it doesn't matter.
void emit(const AsrMessage& message);

}
