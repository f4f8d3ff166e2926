#include "ggml-backend.h"

// The library asks for its processor code by this name.
ggml_backend_reg_t ggml_backend_cpu_reg(void);

ggml_backend_reg_t processor_plain(void);

#ifdef __x86_64__

ggml_backend_reg_t processor_avx2(void);
ggml_backend_reg_t processor_avx2_vnni(void);
ggml_backend_reg_t processor_avx512_vnni(void);

ggml_backend_reg_t ggml_backend_cpu_reg(void)
{
    if (__builtin_cpu_supports("x86-64-v4") && __builtin_cpu_supports("avx512vnni"))
        return processor_avx512_vnni();
    if (!__builtin_cpu_supports("x86-64-v3"))
        return processor_plain();
    return __builtin_cpu_supports("avxvnni") ? processor_avx2_vnni() : processor_avx2();
}

#else

#include <sys/auxv.h>

ggml_backend_reg_t processor_dotprod(void);

ggml_backend_reg_t ggml_backend_cpu_reg(void)
{
    const unsigned long needed = HWCAP_ASIMDDP | HWCAP_ASIMDHP | HWCAP_FPHP | HWCAP_ATOMICS;
    return (getauxval(AT_HWCAP) & needed) == needed ? processor_dotprod() : processor_plain();
}

#endif
