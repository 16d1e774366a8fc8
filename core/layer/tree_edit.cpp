/*
 * Undoes and redoes one insertion, removal or move of a node by replaying it on the parent,
 * backwards or forwards.
 */
#include "core/layer/tree_edit.h"

#include "core/layer/root_model.h"

KTreeEdit::KTreeEdit(Kind kind, AbstractModel *parent, AbstractModel *child, int from, int to)
    : m_kind(kind)
    , m_parent(parent)
    , m_parentHolder(parent->asRootModel() ? nullptr : parent)
    , m_child(child)
    , m_from(from)
    , m_to(to)
{
}

void KTreeEdit::undo()
{
    replay(true);
}

void KTreeEdit::redo()
{
    replay(false);
}

void KTreeEdit::replay(bool back)
{
    if (m_kind == AbstractLayerTransaction::SubTransaction::Moved)
        m_parent->shift(m_child.get(), back ? m_from : m_to);
    else if ((m_kind == AbstractLayerTransaction::SubTransaction::Removed) == back)
        m_parent->putIn(back ? m_from : m_to, m_child.get());
    else
        m_parent->takeOut(m_child.get());
}
