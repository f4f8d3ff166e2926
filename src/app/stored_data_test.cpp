#include "app/backend.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/pieces.h"
#include "domain/records/stored_fixture.h"
#include "evidence/review/review.h"

#include <gtest/gtest.h>

namespace vellamor::app
{

// Nothing has changed since the author signed but the program.
TEST(StoredData, KeepsTheApprovalsThatItCameWith)
{
    const TemporaryFolder folder;
    {
        Database database(folder.path() / "vellamor.sqlite");
        fill_as_before(database);
    }
    // With which all of them were signed.
    write_file_atomic(folder.path() / "revision-firma.key",
                      "9a940a9f6bd391a8462a5c6f6a5b5311d27aee5531610079eb51fc4f593a2c24");
    Backend backend({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const auto pieces = backend.context.database.query<std::string>(
        "SELECT DISTINCT piece_id FROM review_events WHERE data ->> 'decision' = 'APPROVED'");
    EXPECT_FALSE(pieces.empty());
    for (const std::string& piece : pieces) {
        const auto review = from_json<evidence::PieceReview>(
            backend.router.dispatch(backend.context, "evidence.review_piece", {{"piece_id", piece}}));
        EXPECT_TRUE(review.human_approved)
            << store::get<ContentPiece>(backend.context, piece).title << ": "
            << fmt::format("{}", fmt::join(review.limitations, " "))
            << "\nAn author would have to review and sign this again, though he changed nothing. What a "
               "signature covers may grow (evidence/review/fingerprint.h), but those that exist go on "
               "counting by what they covered.";
    }
}

}
