#include "core/platform.h"

#include "core/context_fixture.h"

namespace vellamor
{

namespace
{

struct BrokenKeychain final : SecretStore {
    void set(const std::string&, const std::string&, const Patience&) override {}

    std::optional<std::string> get(const std::string&, const Patience&) override { return {}; }

    bool has(const std::string&, const Patience&) override { throw AppError::internal("locked"); }

    void remove(const std::string&, const Patience&) override {}

    std::string_view backend_id() const override { return "os-keychain"; }
};

}

TEST(Platform, ProfileFollowsFromMemoryProcessorsAndEncoder)
{
    const struct {
        double gigabytes;
        std::uint32_t cores;
        bool encoder;
        HardwareProfile profile;
        std::string note_start;
    } cases[] = {
        {11.9, 32, true, HardwareProfile::BASICO, "12 GB de memoria: grabación"},
        {12, 7, false, HardwareProfile::BASICO, "7 núcleos y 12 GB de memoria: funciona todo"},
        {16, 4, true, HardwareProfile::ACELERADO,
         "4 núcleos y 16 GB de memoria con tarjeta gráfica para vídeo: la tr"},
        {16, 8, false, HardwareProfile::ACELERADO, "8 núcleos y 16 GB de memoria: la transcripción"},
        {29.9, 12, false, HardwareProfile::ACELERADO, "12 núcleos y 30 GB de memoria: la transcripción"},
        {30, 12, false, HardwareProfile::PROFESIONAL, "12 núcleos y 30 GB de memoria: puede con"},
    };

    for (const auto& [gigabytes, cores, encoder, profile, note_start] : cases) {
        const auto [found, note] =
            platform::classify_profile(cores, static_cast<std::int64_t>(gigabytes * (1 << 30)), encoder);
        EXPECT_EQ(found, profile) << note;
        EXPECT_TRUE(note.starts_with(note_start)) << note;
    }
}

TEST(Platform, ReportSaysWhatIsThereAndWhatIsMissing)
{
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<BrokenKeychain>()});
    const auto source = [](const char* id) {
        return
            [id] { return std::vector<Capability>{{.id = id, .label = "", .availability = {}, .note = {}}}; };
    };
    platform::register_capabilities(context, source("z"));
    platform::register_capabilities(context,
                                    []() -> std::vector<Capability> { throw AppError::internal("x"); });
    platform::register_capabilities(context, source("a"));

    const PlatformReport report = platform::report(context);
    std::vector<std::string> ids;
    for (const Capability& capability : report.capabilities)
        ids.push_back(capability.id);
    EXPECT_EQ(ids, (std::vector<std::string>{"a", "keychain", "tools.ffmpeg", "z"}));
    EXPECT_EQ(report.capabilities[1].availability, Availability::MISSING_REQUIREMENT);
    EXPECT_EQ(report.capabilities[2].availability, Availability::AVAILABLE);
    EXPECT_EQ(report.capabilities[2].availability, Availability::AVAILABLE);
    EXPECT_GT(report.ram_bytes, 0);
    EXPECT_FALSE(report.os_version.empty());
}

}
