#pragma once
#include <QByteArray>

#include <utility>

namespace dml {

/// For elements that one record has several times, such as the lines of a cell: while this lives, what one of them keeps
/// has a place of its own. Reader and writer name it alike.
template <class Context> class KeptApart {
public:
    KeptApart(Context &context, const QByteArray &name)
        : m_area(context.area + name + '/')
        , m_context(context)
        , m_outer(std::exchange(context.area, m_area.constData()))
    {
    }
    ~KeptApart() { m_context.area = m_outer; }
    KeptApart(const KeptApart &) = delete;

private:
    const QByteArray m_area;
    Context &m_context;
    const char *const m_outer;
};

}
