#pragma once

#include "core/describe.h"

#include <chrono>

namespace vellamor
{

CHOICE(ErrorCode, INVALID_INPUT, NOT_FOUND, CONFLICT, PERMISSION_DENIED, DEVICE_UNAVAILABLE, DEVICE_BUSY,
       DISK_FULL, IO, DATABASE, INTEGRITY, CANCELLED, TIMEOUT, NETWORK, OFFLINE, RATE_LIMITED, PROVIDER_ERROR,
       EGRESS_BLOCKED, PRIVACY_BLOCKED, CONSENT_REQUIRED, REVIEW_REQUIRED, MODEL_MISSING, UNSUPPORTED,
       EXTERNAL_TOOL, INTERNAL)

// A method that puts right what failed, for the page to offer. It takes the id.
struct Remedy {
    std::string label;
    std::string method;
    std::string id;
};
RECORD(Remedy, label, method, id)

// The one failure of the whole backend. The message is a Spanish sentence for the user, the recovery another
// that says what to do next, the detail is for diagnosis.
struct AppError : std::exception {
    ErrorCode code = ErrorCode::INTERNAL;
    std::string message;
    std::optional<std::string> detail;
    std::optional<std::string> recovery;
    bool retryable = false;
    std::optional<Remedy> remedy;
    // How long a service wants to be left alone. Not for the page.
    std::optional<std::chrono::seconds> retry_after;

    AppError() = default;

    AppError(ErrorCode code, std::string message) : code(code), message(std::move(message)) {}

    static AppError invalid_input(std::string message);
    static AppError conflict(std::string message);
    static AppError not_found(std::string_view what);
    static AppError internal(std::string detail);
    // A file that can't be read or written, or doesn't hold what it should.
    static AppError io(std::string detail);
    static AppError disk_full();
    static AppError cancelled();

    AppError with_detail(std::string text) &&;
    AppError with_recovery(std::string text) &&;
    AppError with_remedy(Remedy way_out) &&;
    AppError as_retryable() &&;

    const char* what() const noexcept override { return message.c_str(); }

    // For logs and for the line that a failed start writes: "NotFound: No se ha encontrado: proyecto".
    std::string text() const;
};
RECORD(AppError, code, message, LEFT_OUT(detail), LEFT_OUT(recovery), DEFAULTED(retryable), LEFT_OUT(remedy))

// What the edges of the program make of any exception: failures that no component handled more closely get
// the general text of their kind.
AppError to_app_error(const std::exception& failure);
AppError current_app_error();

// The failure that errno tells of, to be thrown.
std::system_error last_system_error(const std::string& action);

}
