#pragma once

#include "core/context.h"

// Vellamor Cloud, to which AI texts and recorded speech go. What every request needs:
//
//     context.egress.send({.url = relay::address(context) + "/v1/…",
//                          .headers = relay::headers(relay::credential(context, {.stop = job.token})), …})
namespace vellamor::relay
{

// Where the user has set it up, or else where it is by itself. Without a slash at the end. Fails when it is
// no address that a secret could be sent to.
std::string address(AppContext& context);

// Of its address; that of where it is by itself when the user's own is of no use.
std::string host(AppContext& context);

// Fails when the user has stored none, or doesn't unlock his keychain. Kept by nobody longer than it takes to
// send.
std::string credential(AppContext& context, const Patience& patience = {});

Headers headers(std::string_view credential);

// For when it answers 401 or 403.
inline constexpr std::string_view KEY_REJECTED = "Vellamor Cloud ha rechazado la clave.";
inline constexpr std::string_view CHECK_KEY = "Revísala en Ajustes › Vellamor Cloud.";

}
