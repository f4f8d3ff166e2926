#include "evidence/dossier/document.h"

#include "core/error.h"
#include "core/text.h"

#include <pugixml.hpp>
#include <sys/stat.h>
#include <zip.h>

namespace vellamor::evidence
{

namespace
{

struct Style {
    // In half points.
    int size = 0;
    std::string_view look;
    // In twentieths of a point.
    int indent = 0;
    int before = 0;
};

const Style& style_of(BlockKind kind)
{
    static constexpr Style STYLES[] = {{.size = 32, .look = "w:b"},
                                       {.size = 24, .look = "w:b", .before = 240},
                                       {.size = 20, .before = 60},
                                       {.size = 17, .indent = 240, .before = 20},
                                       {.size = 18, .look = "w:i", .indent = 480, .before = 20}};
    return entry_of(STYLES, kind);
}

// Without what XML can't hold, and what no reader sees.
std::string writable(std::string_view text)
{
    std::u32string characters = text::to_characters(text);
    std::erase_if(characters, [](char32_t character) {
        return character < 0x20 || (character >= 0x7F && character <= 0x9F) || (character & 0xFFFE) == 0xFFFE;
    });
    return text::from_characters(characters);
}

pugi::xml_node add(pugi::xml_node parent, std::string_view name,
                   const std::vector<std::pair<const char*, std::string>>& attributes = {})
{
    pugi::xml_node node = parent.append_child(std::string(name).c_str());
    for (const auto& [attribute, value] : attributes)
        node.append_attribute(attribute) = value.c_str();
    return node;
}

void add_paragraph(pugi::xml_node body, const DossierBlock& block, bool leads_to_next)
{
    const Style& style = style_of(block.kind);
    const pugi::xml_node paragraph = add(body, "w:p");
    const pugi::xml_node place = add(paragraph, "w:pPr");
    if (leads_to_next)
        add(place, "w:keepNext");
    add(place, "w:keepLines");
    add(place, "w:spacing", {{"w:before", std::to_string(style.before)}, {"w:after", "40"}});
    add(place, "w:ind", {{"w:left", std::to_string(style.indent)}});
    const pugi::xml_node run = add(paragraph, "w:r");
    const pugi::xml_node look = add(run, "w:rPr");
    add(look, "w:rFonts", {{"w:ascii", "Arial"}, {"w:hAnsi", "Arial"}, {"w:cs", "Arial"}});
    if (!style.look.empty())
        add(look, style.look);
    add(look, "w:sz", {{"w:val", std::to_string(style.size)}});
    add(look, "w:lang", {{"w:val", "es-ES"}});
    add(run, "w:t", {{"xml:space", "preserve"}}).text() = writable(block.text).c_str();
}

std::string as_text(const pugi::xml_document& document)
{
    struct Writer final : pugi::xml_writer {
        void write(const void* data, std::size_t size) override
        {
            text.append(static_cast<const char*>(data), size);
        }

        std::string text = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";
    };

    Writer writer;
    document.save(writer, "", pugi::format_raw | pugi::format_no_declaration, pugi::encoding_utf8);
    return std::move(writer.text);
}

std::string document_xml(const std::vector<DossierBlock>& blocks)
{
    pugi::xml_document document;
    const pugi::xml_node body =
        add(add(document, "w:document",
                {{"xmlns:w", "http://schemas.openxmlformats.org/wordprocessingml/2006/main"}}),
            "w:body");
    for (std::size_t index = 0; index < blocks.size(); ++index)
        add_paragraph(body, blocks[index], leads_to_next(blocks, index));
    const pugi::xml_node section = add(body, "w:sectPr");
    add(section, "w:pgSz", {{"w:w", "11906"}, {"w:h", "16838"}});
    add(section, "w:pgMar",
        {{"w:top", "1134"},
         {"w:right", "1134"},
         {"w:bottom", "1134"},
         {"w:left", "1134"},
         {"w:header", "708"},
         {"w:footer", "708"},
         {"w:gutter", "0"}});
    return as_text(document);
}

std::string content_types_xml()
{
    pugi::xml_document document;
    const pugi::xml_node types =
        add(document, "Types", {{"xmlns", "http://schemas.openxmlformats.org/package/2006/content-types"}});
    add(types, "Default",
        {{"Extension", "rels"}, {"ContentType", "application/vnd.openxmlformats-package.relationships+xml"}});
    add(types, "Default", {{"Extension", "xml"}, {"ContentType", "application/xml"}});
    add(types, "Override",
        {{"PartName", "/word/document.xml"},
         {"ContentType",
          "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"}});
    return as_text(document);
}

std::string relationships_xml()
{
    pugi::xml_document document;
    const pugi::xml_node relationships =
        add(document, "Relationships",
            {{"xmlns", "http://schemas.openxmlformats.org/package/2006/relationships"}});
    add(relationships, "Relationship",
        {{"Id", "rId1"},
         {"Type", "http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"},
         {"Target", "word/document.xml"}});
    return as_text(document);
}

struct Release {
    void operator()(zip_source_t* source) const { zip_source_free(source); }

    void operator()(zip_t* archive) const { zip_discard(archive); }
};

void require(bool has_worked)
{
    if (!has_worked)
        throw AppError::internal("no se ha podido escribir el documento DOCX");
}

// The files must outlive the call that writes them.
std::string zip(const std::vector<std::pair<const char*, std::string>>& files)
{
    const std::unique_ptr<zip_source_t, Release> buffer(zip_source_buffer_create(nullptr, 0, 0, nullptr));
    require(buffer != nullptr);
    zip_source_keep(buffer.get());
    std::unique_ptr<zip_t, Release> archive(zip_open_from_source(buffer.get(), ZIP_TRUNCATE, nullptr));
    require(archive != nullptr);
    for (const auto& [name, contents] : files) {
        zip_source_t* const source = zip_source_buffer(archive.get(), contents.data(), contents.size(), 0);
        const zip_int64_t place = zip_file_add(archive.get(), name, source, ZIP_FL_ENC_UTF_8);
        require(place >= 0);
        const auto entry = static_cast<zip_uint64_t>(place);
        require(zip_set_file_compression(archive.get(), entry, ZIP_CM_DEFLATE, 0) == 0 &&
                zip_file_set_external_attributes(archive.get(), entry, 0, ZIP_OPSYS_UNIX,
                                                 static_cast<zip_uint32_t>(S_IFREG | 0644) << 16) == 0);
    }
    require(zip_close(archive.get()) == 0);
    // Closed, it is gone.
    static_cast<void>(archive.release());

    zip_stat_t written;
    require(zip_source_stat(buffer.get(), &written) == 0 && zip_source_open(buffer.get()) == 0);
    std::string bytes(written.size, '\0');
    const zip_int64_t read = zip_source_read(buffer.get(), bytes.data(), bytes.size());
    zip_source_close(buffer.get());
    require(read == static_cast<zip_int64_t>(bytes.size()));
    return bytes;
}

}

std::string to_docx(const std::vector<DossierBlock>& blocks)
{
    return zip({{"[Content_Types].xml", content_types_xml()},
                {"_rels/.rels", relationships_xml()},
                {"word/document.xml", document_xml(blocks)}});
}

}
