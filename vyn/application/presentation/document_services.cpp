/*
 * Keeps one process-wide list of service makers, searched from the front, so an id that is set
 * twice goes on answering with the maker that was set first.
 */
#include "vyn/application/presentation/document_services.h"

#include <algorithm>
#include <vector>

static std::vector<std::pair<GUID, DocumentServiceMaker>> &makers()
{
    static std::vector<std::pair<GUID, DocumentServiceMaker>> all;
    return all;
}

void setDocumentService(const GUID &id, DocumentServiceMaker maker)
{
    makers().emplace_back(id, maker);
}

DocumentServiceMaker documentService(const GUID &id)
{
    const auto found = std::find_if(makers().begin(), makers().end(), [&id](const auto &own) { return own.first == id; });
    return found == makers().end() ? nullptr : found->second;
}
