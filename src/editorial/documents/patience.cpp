#include "editorial/documents/patience.h"

namespace vellamor::editorial
{

Patience::Patience(std::stop_token stop, std::chrono::seconds limit)
    : stop(std::move(stop)), until(std::chrono::steady_clock::now() + limit)
{
}

void Patience::spend() const
{
    if (stop.stop_requested())
        throw AppError::cancelled();
    if (std::chrono::steady_clock::now() > until)
        throw exhausted();
}

AppError Patience::exhausted()
{
    return AppError::invalid_input("Este documento tarda demasiado en leerse.")
        .with_recovery("Guárdalo de nuevo desde el programa con el que lo abres, o pega su texto.");
}

}
