#include "core/error.h"

#include "core/json.h"

#include <SQLiteCpp/Exception.h>
#include <fmt/format.h>
#include <sqlite3.h>

#include <cctype>
#include <cerrno>
#include <system_error>

namespace vellamor
{

AppError AppError::invalid_input(std::string message)
{
    return {ErrorCode::INVALID_INPUT, std::move(message)};
}

AppError AppError::conflict(std::string message)
{
    return {ErrorCode::CONFLICT, std::move(message)};
}

AppError AppError::not_found(std::string_view what)
{
    return {ErrorCode::NOT_FOUND, fmt::format("No se ha encontrado: {}", what)};
}

AppError AppError::internal(std::string detail)
{
    return AppError(ErrorCode::INTERNAL, "Se ha producido un error interno.").with_detail(std::move(detail));
}

AppError AppError::io(std::string detail)
{
    return AppError(ErrorCode::IO, "Error de lectura o escritura en disco.").with_detail(std::move(detail));
}

AppError AppError::disk_full()
{
    return AppError(ErrorCode::DISK_FULL, "No queda espacio en el disco de destino.")
        .with_recovery("Libera espacio o elige otro destino. Los originales ya escritos se conservan.");
}

AppError AppError::cancelled()
{
    return {ErrorCode::CANCELLED, "Operación cancelada."};
}

AppError AppError::with_detail(std::string text) &&
{
    detail = std::move(text);
    return std::move(*this);
}

AppError AppError::with_recovery(std::string text) &&
{
    recovery = std::move(text);
    return std::move(*this);
}

AppError AppError::with_remedy(Remedy way_out) &&
{
    remedy = std::move(way_out);
    return std::move(*this);
}

AppError AppError::as_retryable() &&
{
    retryable = true;
    return std::move(*this);
}

std::string AppError::text() const
{
    std::string name;
    bool capital = true;
    for (const char letter : to_text(code)) {
        if (letter != '_')
            name += capital ? letter : static_cast<char>(std::tolower(letter));
        capital = letter == '_';
    }
    return name + ": " + message;
}

namespace
{

constexpr const char* READ_ONLY = "La carpeta está en un disco en el que no se puede escribir.";

AppError from_database_error(const SQLite::Exception& failure)
{
    if (failure.getErrorCode() == SQLITE_INTERRUPT)
        return AppError::cancelled();
    if (failure.getErrorCode() == SQLITE_READONLY)
        return AppError(ErrorCode::PERMISSION_DENIED, READ_ONLY)
            .with_recovery(
                "Quita la protección del disco en el que está la carpeta de datos de Vellamor. Si no la "
                "tiene, puede que esté fallando: copia antes esa carpeta a otro.")
            .with_detail(failure.what());
    const bool is_full =
        failure.getErrorCode() == SQLITE_FULL || failure.getExtendedErrorCode() == SQLITE_IOERR_SHMSIZE;
    if (!is_full && failure.getErrorCode() == SQLITE_IOERR)
        return AppError::io(failure.what());
    const bool is_damaged =
        failure.getErrorCode() == SQLITE_NOTADB || failure.getErrorCode() == SQLITE_CORRUPT;
    AppError error =
        is_full ? AppError::disk_full() : AppError(ErrorCode::DATABASE, "Error en la base de datos local.");
    if (is_damaged)
        error.recovery = "El archivo está dañado. Recupera la carpeta de datos de una copia de seguridad.";
    error.detail = failure.what();
    return error;
}

AppError from_io_error(const std::system_error& failure)
{
    const std::error_code code = failure.code();
    const auto error = [&]() -> AppError {
        if (code == std::errc::no_such_file_or_directory)
            return {ErrorCode::NOT_FOUND, "No se ha encontrado el archivo o la carpeta."};
        if (code == std::errc::permission_denied || code == std::errc::operation_not_permitted)
            return AppError(ErrorCode::PERMISSION_DENIED,
                            "El sistema ha denegado el acceso al archivo o la carpeta.")
                .with_recovery("Comprueba los permisos de la carpeta de destino o elige otra.");
        if (code == std::errc::read_only_file_system)
            return AppError(ErrorCode::PERMISSION_DENIED, READ_ONLY)
                .with_recovery("Quita la protección del disco, o lleva la carpeta a otro y enlázala allí "
                               "desde Archivo.");
        if (code == std::errc::no_space_on_device || code.value() == EDQUOT)
            return AppError::disk_full();
        return AppError::io({});
    };
    return error().with_detail(fmt::format("{} (error {})", failure.what(), code.value()));
}

}

AppError to_app_error(const std::exception& failure)
{
    if (const auto* error = dynamic_cast<const AppError*>(&failure))
        return *error;
    if (const auto* error = dynamic_cast<const JsonError*>(&failure))
        return AppError::invalid_input("Los datos no tienen el formato esperado.").with_detail(error->what());
    if (const auto* error = dynamic_cast<const SQLite::Exception*>(&failure))
        return from_database_error(*error);
    if (const auto* error = dynamic_cast<const std::system_error*>(&failure))
        return from_io_error(*error);
    return AppError::internal(failure.what());
}

AppError current_app_error()
{
    try {
        throw;
    } catch (const std::exception& failure) {
        return to_app_error(failure);
    } catch (...) {
        return AppError::internal("fallo desconocido");
    }
}

std::system_error last_system_error(const std::string& action)
{
    return {errno, std::generic_category(), action};
}

}
