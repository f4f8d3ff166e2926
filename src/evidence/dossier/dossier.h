#pragma once

#include "evidence/review/signature.h"

namespace vellamor::evidence
{

CHOICE(DossierFormat, PDF, DOCX, RIS, BIBTEX)

struct DossierExportArgs {
    std::string piece_id;
    std::vector<DossierFormat> formats;
};
RECORD(DossierExportArgs, piece_id, formats)

struct DossierFile {
    DossierFormat format{};
    std::string path;
    std::uint64_t size_bytes = 0;
    std::string sha256;
};
RECORD(DossierFile, format, path, size_bytes, sha256)

struct DossierExportResult {
    std::string dir;
    std::vector<DossierFile> files;
    std::uint32_t references = 0;
    std::uint32_t claims = 0;
};
RECORD(DossierExportResult, dir, files, references, claims)

// What was checked of a piece, for readers who don't have the program.
DossierExportResult export_dossier(const SigningKeys& keys, const DossierExportArgs& args);

}
