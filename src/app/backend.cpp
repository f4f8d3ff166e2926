#include "app/backend.h"

#include "app/components.h"
#include "core/closing.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <cstdlib>

namespace vellamor::app
{

std::filesystem::path data_folder()
{
    if (const char* chosen = std::getenv("VELLAMOR_DATA_DIR"))
        return chosen;
    const char* data = std::getenv("XDG_DATA_HOME");
    if (data && *data == '/')
        return std::filesystem::path(data) / "app.vellamor.desktop";
    const char* home = std::getenv("HOME");
    if (!home)
        throw AppError(ErrorCode::NOT_FOUND, "No se ha encontrado la carpeta de datos del usuario.");
    return std::filesystem::path(home) / ".local/share/app.vellamor.desktop";
}

AppError failure_at_start(AppError cause, const std::filesystem::path& data_folder)
{
    const std::string folder = data_folder.string();
    if (cause.code == ErrorCode::PERMISSION_DENIED)
        cause.recovery = fmt::format("Vellamor guarda tu trabajo en «{}» y tiene que poder escribir ahí. "
                                     "Quita la protección del disco, o "
                                     "corrige los permisos de la carpeta. Si no ha cambiado nada, puede que "
                                     "el disco esté fallando: copia "
                                     "antes la carpeta a otro.",
                                     folder);
    else if (cause.code == ErrorCode::IO)
        cause.recovery = fmt::format("El disco en el que está «{}» falla. Si es externo, desconéctalo y "
                                     "conéctalo otra vez. Si sigue igual, "
                                     "copia cuanto antes la carpeta a otro disco.",
                                     folder);
    else if (cause.code == ErrorCode::DISK_FULL)
        cause.recovery =
            fmt::format("Libera espacio en el disco en el que está «{}» y abre Vellamor otra vez.", folder);
    return cause;
}

Backend::Backend(AppContext::Options options) : context(std::move(options))
{
    for (const RegisterComponent register_component : components())
        register_component(context, router);
}

void Backend::finish_work() const
{
    context.announce_end();
    const Deadline until = std::chrono::steady_clock::now() + std::chrono::seconds(15);
    for (const auto& finish : context.services.all<FinishWork>())
        try {
            (*finish)(until);
        } catch (const std::exception& failure) {
            spdlog::error("no se ha podido terminar un trabajo antes de cerrar: {}", failure.what());
        }
}

void end_soon()
{
    std::thread([] {
        std::this_thread::sleep_for(std::chrono::seconds(3));
        std::_Exit(1);
    }).detach();
}

}
