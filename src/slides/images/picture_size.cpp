#include "slides/images/picture_size.h"

#include "core/error.h"
#include "core/whole_picture.h"

namespace vellamor::slides
{

namespace
{

using namespace std::string_view_literals;

PictureSize png_size(std::string_view bytes)
{
    return {.width = big_endian(bytes.substr(16, 4)), .height = big_endian(bytes.substr(20, 4))};
}

PictureSize jpeg_size(std::string_view bytes)
{
    constexpr std::size_t HEADER = 10;
    std::size_t position = 2;
    while (position + HEADER <= bytes.size() && bytes[position] == '\xFF') {
        const auto marker = static_cast<unsigned char>(bytes[position + 1]);
        if (marker == 0xFF) {
            ++position;
            continue;
        }
        if (marker == 0x01 || (marker >= 0xD0 && marker <= 0xD9)) {
            position += 2;
            continue;
        }
        const bool is_frame =
            marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
        if (is_frame)
            return {.width = big_endian(bytes.substr(position + 7, 2)),
                    .height = big_endian(bytes.substr(position + 5, 2)),
                    .is_jpeg = true};
        const std::uint32_t length = big_endian(bytes.substr(position + 2, 2));
        if (length < 2)
            break;
        position += 2 + length;
    }
    throw AppError::invalid_input("El archivo JPEG está dañado o incompleto.");
}

}

PictureSize picture_size(std::string_view bytes)
{
    constexpr std::uint32_t LONGEST_SIDE = 16'384;

    const bool is_png =
        bytes.size() >= 24 && bytes.starts_with("\x89PNG\r\n\x1A\n"sv) && bytes.substr(12, 4) == "IHDR";
    if (!is_png && !bytes.starts_with("\xFF\xD8"))
        throw AppError::invalid_input("Solo se pueden importar imágenes PNG o JPEG.")
            .with_recovery("Convierte la imagen a PNG o JPEG y vuelve a importarla.");
    const PictureSize size = is_png ? png_size(bytes) : jpeg_size(bytes);
    if (size.width < 1 || size.width > LONGEST_SIDE || size.height < 1 || size.height > LONGEST_SIDE)
        throw AppError::invalid_input(
            "La imagen tiene unas dimensiones no admitidas (máx. 16 384 px por lado).");
    return size;
}

}
