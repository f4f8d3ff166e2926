#include "core/context_fixture.h"
#include "core/files.h"
#include "core/hash.h"
#include "domain/records/decks.h"
#include "slides/component.h"
#include "slides/images/picture_size.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

using namespace std::string_literals;

const std::string PNG = "\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\0\x03\0\0\0\x02"s;
const std::string PNG_B64 = "iVBORw0KGgoAAAANSUhEUgAAAAMAAAAC";
// A comment, then the header of a frame, 2 high and 3 wide.
const std::string JPEG = "\xFF\xD8\xFF\xFE\0\x04hi\xFF\xFF\xC2\0\x0B\x08\0\x02\0\x03\x01"s;

struct Image {
    std::string id;
    std::string path;
    std::string license;
    bool present = false;
};
RECORD(Image, id, path, license, present)

class ImagesTest : public ContextFixture
{
protected:
    ImagesTest()
    {
        register_component(context, router);
        deck = call<Deck>("slides.deck_create", R"({"title":"x","format_id":"SLIDES_16X9"})");
    }

    std::string begin(const std::string& license = " Propia ", const std::string& address = "")
    {
        const Json ticket = call(
            "slides.image_begin",
            fmt::format(
                R"({{"deck_id":"{}","original_name":"Mi  foto.v2.png","license":"{}","source_url":"{}"}})",
                deck.id, license, address));
        return std::string(ticket.at("upload_id").as_string());
    }

    Image import()
    {
        const std::string id = begin();
        call("slides.upload_chunk",
             fmt::format(R"({{"upload_id":"{}","index":0,"data_b64":"{}"}})", id, PNG_B64));
        return call<Image>("slides.image_commit",
                           fmt::format(R"({{"upload_id":"{}","sha256":"{}"}})", id, sha256(PNG)));
    }

    std::vector<Image> list()
    {
        return call<std::vector<Image>>("slides.images",
                                        fmt::format(R"({{"project_id":"{}"}})", deck.project_id));
    }

    Deck deck;
};

}

TEST_F(ImagesTest, OnePictureIsKeptOnce)
{
    const Image first = import();
    EXPECT_TRUE(first.path.ends_with(
        fmt::format("/documentos/laminas/imagenes/Mi foto.v2 [{}].png", sha256(PNG).substr(0, 8))))
        << first.path;
    EXPECT_EQ(first.license, "Propia");
    EXPECT_EQ(read_file(first.path), PNG);
    EXPECT_EQ(to_json(import()), to_json(first));
    EXPECT_EQ(list().size(), 1);
}

TEST_F(ImagesTest, ALostPictureGoesBackToWhereDecksLookForIt)
{
    const Image first = import();
    std::filesystem::remove_all(std::filesystem::path(first.path).parent_path());
    EXPECT_FALSE(list().at(0).present);
    EXPECT_EQ(to_json(import()), to_json(first));
    EXPECT_EQ(read_file(first.path), PNG);
}

TEST_F(ImagesTest, TwoWhoImportTheSamePictureBothGetIt)
{
    std::vector<std::string> ids;
    for (int count = 0; count < 4; ++count) {
        ids.push_back(begin());
        call("slides.upload_chunk",
             fmt::format(R"({{"upload_id":"{}","index":0,"data_b64":"{}"}})", ids.back(), PNG_B64));
    }
    std::vector<std::string> images(ids.size());
    {
        std::vector<std::jthread> threads;
        for (std::size_t index = 0; index < ids.size(); ++index)
            threads.emplace_back([&, index] {
                images[index] =
                    router.dispatch(context, "slides.image_commit",
                                    parse_json(fmt::format(R"({{"upload_id":"{}","sha256":"{}"}})",
                                                           ids[index], sha256(PNG))));
            });
    }
    for (const std::string& image : images)
        EXPECT_EQ(image, images[0]);
    const auto folder = std::filesystem::path(list().at(0).path).parent_path();
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

TEST_F(ImagesTest, APictureNeedsItsLicenseAndAnHonestAddress)
{
    EXPECT_EQ(failure_of([&] { begin(" "); }).message,
              "Indica la licencia o el origen del derecho de uso de la imagen.");
    EXPECT_EQ(failure_of([&] { begin("x", "ftp://x"); }).message,
              "La dirección de origen de la imagen no es válida.");
}

TEST(PictureSize, IsReadFromTheHeader)
{
    for (const std::string& bytes : {PNG, JPEG}) {
        const PictureSize size = picture_size(bytes);
        EXPECT_EQ(size.width, 3);
        EXPECT_EQ(size.height, 2);
        EXPECT_EQ(size.is_jpeg, bytes == JPEG);
    }
    std::string wide = PNG;
    wide[18] = '\x40';
    wide[19] = '\x01';
    const std::pair<std::string, std::string> refused[] = {
        {"GIF89a", "Solo se pueden importar imágenes PNG o JPEG."},
        {JPEG.substr(0, JPEG.size() - 4), "El archivo JPEG está dañado o incompleto."},
        {"\xFF\xD8\xFF\xFE\0\x01"s + std::string(20, '\0'), "El archivo JPEG está dañado o incompleto."},
        {wide, "La imagen tiene unas dimensiones no admitidas (máx. 16 384 px por lado)."},
    };
    for (const auto& [bytes, message] : refused)
        try {
            picture_size(bytes);
            ADD_FAILURE() << message;
        } catch (const AppError& refusal) {
            EXPECT_EQ(refusal.message, message);
        }
}

}
