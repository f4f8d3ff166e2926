#include "evidence/dossier/dossier.h"

#include "core/hash.h"
#include "domain/projects.h"
#include "domain/wording.h"
#include "evidence/dossier/document.h"
#include "evidence/references/references.h"
#include "evidence/review/piece_findings.h"

namespace vellamor::evidence
{

namespace
{

std::filesystem::path folder_of(AppContext& context, const ContentPiece& piece)
{
    const std::string ending =
        fmt::format(" [{}]", piece.id.substr(piece.id.size() - std::min(piece.id.size(), 8UL)));
    const auto folder = projects::folder_of(projects::get(context, piece.project_id)) / "documentos" /
                        fitting_file_name("Dossier " + projects::folder_name(piece.title), ending);
    return context.folders.authorize_path(folder);
}

// It is for others. All else that was found is what it is there to tell.
void require_no_patient(const PieceReview& review)
{
    if (std::ranges::any_of(review.piece_findings, [](const ReviewFinding& finding) {
            return !finding.resolved && is_personal_data(finding);
        }))
        throw AppError(
            ErrorCode::PRIVACY_BLOCKED,
            "El dossier no se puede exportar: hay posibles datos personales sin decidir en la pieza.")
            .with_recovery(
                "Decide cada uno en «Posibles datos personales en esta pieza» y vuelve a exportar.");
}

// What else it prints was only searched if the piece says it too.
void require_no_patient(AppContext& context, const Leaving& leaving)
{
    const auto scanner = context.services.find<TextScanner>();
    if (!scanner)
        return;
    leaving::search(*scanner, leaving);
    auto findings = store::list_by<PrivacyFinding>(context, "subject_id", leaving.subject.id);
    std::erase_if(findings, [&](const PrivacyFinding& finding) {
        return finding.subject_type != leaving.subject.type;
    });
    if (const auto pending = count_critical_pending(findings); pending > 0)
        throw AppError(ErrorCode::PRIVACY_BLOCKED,
                       fmt::format("El dossier no se puede exportar: hay {} en las notas de la revisión, en "
                                   "las citas o en las afirmaciones añadidas a mano.",
                                   wording::critical_data(pending)))
            .with_recovery("Decide cada uno aquí mismo, o cambia el texto, y vuelve a exportar.");
}

std::string_view file_name(DossierFormat format)
{
    constexpr std::string_view NAMES[] = {"dossier.pdf", "dossier.docx", "referencias.ris",
                                          "referencias.bib"};
    return entry_of(NAMES, format);
}

}

DossierExportResult export_dossier(const SigningKeys& keys, const DossierExportArgs& args)
{
    AppContext& context = keys.context;
    std::vector<DossierFormat> formats = args.formats;
    if (formats.empty())
        throw AppError::invalid_input("Elige al menos un formato.");
    formats.erase(std::ranges::unique(formats).begin(), formats.end());
    const auto folder = folder_of(context, read_content(context, args.piece_id).piece);
    // All of it is from one moment, whatever other windows change.
    const auto [reviewed, dossier] = with_review(keys, args.piece_id, ClaimsWork::BRING_UP_TO_DATE,
                                                 [](Transaction& transaction, const Reviewed& made) {
                                                     return std::pair(made, write_dossier(transaction, made));
                                                 });
    const auto& blocks = dossier.blocks;
    require_no_patient(reviewed.result);
    require_no_patient(context, dossier.leaving);
    std::vector<SourceRecord> sources;
    for (const auto& [id, source] : reviewed.sources)
        sources.push_back(source);
    const auto contents = [&](DossierFormat format) {
        switch (format) {
        case DossierFormat::PDF:
            return to_pdf(blocks, blocks.front().text, reviewed.result.generated_at);
        case DossierFormat::DOCX:
            return to_docx(blocks);
        case DossierFormat::RIS:
            return to_ris(sources);
        default:
            return to_bibtex(sources);
        }
    };
    DossierExportResult result = {.dir = folder.string(),
                                  .references = static_cast<std::uint32_t>(sources.size()),
                                  .claims = static_cast<std::uint32_t>(reviewed.result.claims.size())};
    for (const DossierFormat format : formats) {
        const std::string bytes = contents(format);
        const auto path = folder / file_name(format);
        write_file_atomic(path, bytes);
        result.files.push_back({format, path.string(), bytes.size(), sha256(bytes)});
    }
    return result;
}

}
