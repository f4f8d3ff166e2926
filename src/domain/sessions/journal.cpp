#include "domain/sessions/journal.h"

#include "core/files.h"
#include "core/json.h"
#include "domain/sessions/lines.h"
#include "domain/sessions/session_folder.h"

#include <fcntl.h>

namespace vellamor::sessions
{

namespace
{

bool ends_within_a_line(const FileHandle& file)
{
    const auto size = file.size();
    if (!size || *size == 0)
        return false;
    file.seek(*size - 1);
    char last = '\n';
    file.read(&last, 1);
    return last != '\n';
}

}

void append_journal(const std::filesystem::path& folder, const JournalEntry& entry)
{
    const FileHandle file(folder / JOURNAL, O_RDWR | O_CREAT | O_APPEND);
    std::string line = to_json(entry) + "\n";
    if (ends_within_a_line(file))
        line.insert(0, "\n");
    file.write(line);
    file.flush();
}

std::vector<JournalEntry> read_journal(const std::filesystem::path& folder)
{
    return read_lines<JournalEntry>(folder / JOURNAL);
}

}
