#pragma once

#include "core/context.h"

// Vellamor Cloud, to which AI texts and recorded speech go. What every request needs:
//
//     context.egress.send({.url = relay::address(context) + "/v1/…",
//                          .headers = relay::headers(relay::credential(context, {.stop = job.token})), …})
namespace vellamor::relay
{

// Without a slash at the end.
std::string address(Queries& database);

// Fails when the user has stored none, or doesn't unlock his keychain. Kept by nobody longer than it takes to
// send.
std::string credential(AppContext& context, const Patience& patience = {});

Headers headers(std::string_view credential);

}
