/*
 * Declares the one call that puts the capture methods on a router.
 */
#pragma once

#include "capture/recorder.h"
#include "core/router.h"

namespace vellamor::capture
{

void register_methods(Router& router, const std::shared_ptr<const Adapters>& adapters,
                      const std::shared_ptr<Recorder>& recorder);

}
