/*
 * Forwards Redo and Undo to a plain command and answers S_OK each time, since those calls report
 * no result.
 */
#include "core/store/trans_command.h"

KCommandAdapter::KCommandAdapter(AbstractCommand *command, int kind)
    : m_command(command)
    , m_kind(kind)
{
    // From here on isManaged() answers true by default, and the destructor deletes the command.
    m_command->m_managed = true;
}

KCommandAdapter::~KCommandAdapter()
{
    delete m_command;
}

HRESULT KCommandAdapter::Redo()
{
    m_command->redo();
    return S_OK;
}

HRESULT KCommandAdapter::Undo()
{
    m_command->undo();
    return S_OK;
}

HRESULT KCommandAdapter::GetType(int *out)
{
    *out = m_kind;
    return S_OK;
}
