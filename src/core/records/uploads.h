#pragma once

#include "core/describe.h"

namespace vellamor
{

// The page sends a file in chunks, one after another, and closes it with its hash.
struct UploadTicket {
    std::string upload_id;
    std::uint32_t max_chunk_bytes = 0;
};
RECORD(UploadTicket, upload_id, max_chunk_bytes)

struct UploadIdArg {
    std::string upload_id;
};
RECORD(UploadIdArg, upload_id)

struct UploadChunkArgs {
    std::string upload_id;
    std::uint32_t index = 0;
    std::string data_b64;
};
RECORD(UploadChunkArgs, upload_id, index, data_b64)

struct UploadCommitArgs {
    std::string upload_id;
    std::string sha256;
};
RECORD(UploadCommitArgs, upload_id, sha256)

}
