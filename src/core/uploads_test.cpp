#include "core/uploads.h"

#include "core/context_fixture.h"
#include "core/hash.h"
#include "core/text.h"

namespace vellamor
{

namespace
{

class UploadsTest : public ContextFixture
{
protected:
    std::string begin(std::uint64_t most_bytes = 5 << 20)
    {
        return uploads.begin(most_bytes, std::string("tos.png")).upload_id;
    }

    bool is_empty() const { return !std::filesystem::exists(staging) || std::filesystem::is_empty(staging); }

    std::chrono::steady_clock::time_point now = std::chrono::steady_clock::now();
    const UploadRules rules{"cache/subidas", 3, std::chrono::seconds(60), "Espera."};
    Uploads uploads{folder.path(), rules, [this] { return now; }};
    const std::filesystem::path staging = context.paths.cache_dir / "subidas";
};

const std::string HOLA = "SG9sYQ==";

}

TEST_F(UploadsTest, ChunksMakeOneFileThatGoesWithItsOwner)
{
    const std::string id = begin();
    EXPECT_EQ(uploads.add({id, 0, HOLA}), 4);
    EXPECT_EQ(failure_of([&] { uploads.add({id, 0, HOLA}); }).code, ErrorCode::INTEGRITY);
    EXPECT_EQ(uploads.add({id, 1, HOLA}), 8);
    {
        const auto file = uploads.finish({id, "  " + text::upper(sha256("HolaHola"))});
        EXPECT_EQ(read_file(file->path), "HolaHola");
        EXPECT_EQ(file->size, 8);
        EXPECT_EQ(std::any_cast<std::string>(file->details), "tos.png");
    }
    EXPECT_TRUE(is_empty());
    EXPECT_EQ(failure_of([&] { uploads.finish({id, ""}); }).code, ErrorCode::NOT_FOUND);
}

TEST_F(UploadsTest, WhatLiesOnTheDiskMustBeWhatWasSent)
{
    const std::string id = begin();
    uploads.add({id, 0, HOLA});
    std::filesystem::resize_file(staging / (id + ".parte"), 2);
    EXPECT_EQ(failure_of([&] { uploads.finish({id, sha256("Hola")}); }).code, ErrorCode::INTEGRITY);
    EXPECT_TRUE(is_empty());
    const std::string empty = begin();
    EXPECT_EQ(failure_of([&] {
                  uploads.finish({empty, sha256("")});
              }).message,
              "El archivo recibido está vacío.");
}

TEST_F(UploadsTest, AChunkThatCannotBeWrittenEndsTheUpload)
{
    const std::string id = begin();
    uploads.add({id, 0, HOLA});
    std::filesystem::remove_all(context.paths.cache_dir);
    EXPECT_EQ(failure_of([&] { uploads.add({id, 1, HOLA}); }).code, ErrorCode::NOT_FOUND);
    EXPECT_EQ(failure_of([&] {
                  uploads.finish({id, sha256("Hola")});
              }).message,
              "No se ha encontrado: transferencia");
    // The next one finds its folder again.
    EXPECT_EQ(uploads.add({begin(), 0, HOLA}), 4);
}

TEST_F(UploadsTest, NothingIsTakenBeyondTheLimits)
{
    const std::string id = begin();
    const std::string chunk = std::string((1 << 20) / 3 * 4, 'A') + "AA==";
    for (std::uint32_t index = 0; index < 5; ++index)
        uploads.add({id, index, chunk});
    EXPECT_EQ(failure_of([&] {
                  uploads.add({id, 5, "AA=="});
              }).message,
              "El archivo supera el tamaño máximo admitido (5 MB).");
    EXPECT_EQ(uploads.add({id, 5, ""}), 5 << 20);
    EXPECT_EQ(failure_of([&] {
                  uploads.add({id, 6, "AAAA" + chunk});
              }).message,
              "El tramo recibido es demasiado grande.");
    EXPECT_EQ(failure_of([&] {
                  uploads.add({id, 6, "A"});
              }).message,
              "El tramo recibido no es base64 válido.");
}

TEST_F(UploadsTest, WhoFallsSilentMakesRoomForOthers)
{
    const std::string silent = begin();
    now += std::chrono::seconds(40);
    begin();
    begin();
    EXPECT_EQ(failure_of([&] { begin(); }).code, ErrorCode::CONFLICT);
    now += std::chrono::seconds(21);
    const std::string next = begin();
    EXPECT_EQ(failure_of([&] { uploads.add({silent, 0, HOLA}); }).code, ErrorCode::NOT_FOUND);
    uploads.add({next, 0, HOLA});
    uploads.abort(next);
    EXPECT_TRUE(is_empty());
}

TEST_F(UploadsTest, TheNextStartRemovesWhatWasHalfReceived)
{
    uploads.add({begin(), 0, HOLA});
    EXPECT_FALSE(is_empty());
    Uploads(folder.path(), rules);
    EXPECT_TRUE(is_empty());
}

}
