#include "core/bench.h"

int main(int count, char** arguments)
{
    vellamor::Bench::run_all(count > 1 ? arguments[1] : "");
}
