#include "core/router.h"

#include "core/context.h"
#include "core/error.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor
{

namespace
{

struct Clip {
    std::string id;
    double speed = 1;
    std::optional<std::string> note;
    std::vector<Clip> parts;
};
RECORD(Clip, id, DEFAULTED(speed), note, DEFAULTED(parts))

struct ClipArgs {
    Clip clip;
    std::uint32_t times = 0;
};
RECORD(ClipArgs, clip, times)

class RouterTest : public testing::Test
{
protected:
    RouterTest()
    {
        router.add("clips.repeat", [](AppContext&, const ClipArgs& args) {
            return std::vector<Clip>(args.times, args.clip);
        });
        router.add("clips.clear", [](AppContext&) {});
        router.add("clips.fail", [](AppContext&, const IdArg& args) -> Clip {
            if (args.id == "json")
                throw JsonError("stored value");
            throw AppError::not_found(args.id).with_recovery("Elige otro.");
        });
    }

    AppError failure_of(std::string_view name, const Json& args)
    {
        try {
            router.dispatch(context, name, args);
        } catch (const AppError& error) {
            return error;
        }
        return {ErrorCode::INTERNAL, "no failure"};
    }

    TemporaryFolder folder;
    AppContext context{{.data_dir = folder.path()}};
    Router router;
};

}

TEST_F(RouterTest, MethodIsCalledWithItsRecord)
{
    EXPECT_EQ(
        router.dispatch(context, "clips.repeat", parse_json(R"({"times":2,"clip":{"id":"a"}})")),
        R"([{"id":"a","speed":1.0,"note":null,"parts":[]},{"id":"a","speed":1.0,"note":null,"parts":[]}])");
    EXPECT_EQ(router.dispatch(context, "clips.clear", nullptr), "null");
}

TEST_F(RouterTest, EveryFailureIsAnAppError)
{
    const struct {
        std::string_view method;
        Json args;
        std::string_view error;
    } cases[] = {
        {"clips.Clear",
         {},
         R"({"code":"NOT_FOUND","message":"Comando desconocido.","detail":"clips.Clear","retryable":false})"},
        {"clips.fail",
         {},
         R"({"code":"INVALID_INPUT","message":"Los argumentos del comando no son válidos.","detail":"clips.fail: missing field `id`","retryable":false})"},
        {"clips.fail",
         {{"id", "clip"}},
         R"({"code":"NOT_FOUND","message":"No se ha encontrado: clip","recovery":"Elige otro.","retryable":false})"},
        {"clips.fail",
         {{"id", "json"}},
         R"({"code":"INVALID_INPUT","message":"Los datos no tienen el formato esperado.","detail":"stored value","retryable":false})"},
    };

    for (const auto& [method, args, error] : cases)
        EXPECT_EQ(to_json(failure_of(method, args)), error);
}

TEST_F(RouterTest, NameIsTakenOnce)
{
    EXPECT_THROW(router.add("clips.clear", [](AppContext&) {}), std::logic_error);
}

TEST_F(RouterTest, ContractsLetArgumentsLeaveOutWhatTheReaderDoesNotNeed)
{
    const std::string contracts = router.contracts({}, {});
    for (const std::string_view expected : {
             "export type Clip = {\n    id: string;\n    speed: number;\n    note: string | null;\n    "
             "parts: Clip[];\n};",
             "export type ClipInput = {\n    id: string;\n    speed?: number;\n    note?: string | null;\n   "
             " parts?: ClipInput[];\n};",
             "export type ClipArgs = {\n    clip: ClipInput;\n    times: number;\n};",
             R"("clips.repeat": { args: ClipArgs; result: Clip[] };)",
             R"("clips.clear": { args: Record<string, never>; result: null };)",
         })
        EXPECT_NE(contracts.find(expected), std::string::npos) << expected << "\n\n" << contracts;
}

namespace other
{

struct Clip {
    bool is_another = true;
};
RECORD(Clip, is_another)

}

TEST_F(RouterTest, TwoRecordsOfOneNameAreNotTakenForOne)
{
    router.add("other.clip", [](AppContext&) { return other::Clip(); });
    EXPECT_THROW(router.contracts({}, {}), std::logic_error);
}

}
