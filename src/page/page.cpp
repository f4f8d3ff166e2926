#include "page/page.h"

#include "core/server/http_replies.h"

#include <brotli/decode.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace vellamor::page
{

namespace
{

std::string_view content_type_of(std::string_view path)
{
    static constexpr std::pair<std::string_view, std::string_view> types[] = {
        {".html", "text/html; charset=utf-8"},
        {".js", "text/javascript; charset=utf-8"},
        {".css", "text/css; charset=utf-8"},
        {".woff2", "font/woff2"},
        {".woff", "font/woff"},
        {".wasm", "application/wasm"},
    };
    for (const auto& [ending, type] : types)
        if (path.ends_with(ending))
            return type;
    return content_type_for(path);
}

std::string unpack(std::string_view bytes)
{
    const std::unique_ptr<BrotliDecoderState, decltype(&BrotliDecoderDestroyInstance)> decoder(
        BrotliDecoderCreateInstance(nullptr, nullptr, nullptr), BrotliDecoderDestroyInstance);
    std::string contents;
    std::vector<std::uint8_t> buffer(1 << 16);
    std::size_t left = bytes.size();
    const auto* next = reinterpret_cast<const std::uint8_t*>(bytes.data());
    BrotliDecoderResult result = BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT;
    while (result == BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT) {
        std::size_t room = buffer.size();
        std::uint8_t* target = buffer.data();
        result = BrotliDecoderDecompressStream(decoder.get(), &left, &next, &room, &target, nullptr);
        contents.append(reinterpret_cast<const char*>(buffer.data()), buffer.size() - room);
    }
    if (result != BROTLI_DECODER_RESULT_SUCCESS)
        throw std::runtime_error("la interfaz incluida en el programa está dañada");
    return contents;
}

}

PageFile page_file(std::string_view path)
{
    const auto files = packed_files();
    auto file = std::ranges::find(files, path, &PackedFile::path);
    if (file == files.end())
        file = std::ranges::find(files, "/index.html", &PackedFile::path);
    if (file == files.end())
        throw std::runtime_error("el programa no incluye la interfaz");
    return {content_type_of(file->path), file->is_brotli ? unpack(file->bytes) : std::string(file->bytes)};
}

}
