/*
 * Answers for one paragraph by searching for the entry that carries this very unit on each call,
 * so edits may move the paragraph freely, and the range and properties fail once it is gone or the
 * stream is detached.
 */
#include "core/text/text_stream.h"

using zav::KPropertyBag;
using zav::KPropertyBagRef;

int TxParaUnit::index() const
{
    if (!m_stream)
        return -1;
    const QVector<TxPara> &paras = m_stream->data().paras;
    for (int i = 0; i < paras.size(); ++i) {
        if (paras.at(i).unit.get() == this)
            return i;
    }
    return -1;
}

HRESULT TxParaUnit::GetRange(TxBeanGCPRange *out, int)
{
    const int para = index();
    if (para < 0)
        return E_FAIL;
    *out = { m_stream->data().paraStart(para), m_stream->data().paras.at(para).length };
    return S_OK;
}

HRESULT TxParaUnit::GetPropertyBag(KPropertyBag **out)
{
    const int para = index();
    if (para < 0)
        return E_FAIL;
    KPropertyBagRef bag = m_stream->data().paras.at(para).pap;
    *out = bag.get();
    (*out)->AddRef();
    return S_OK;
}

ITextStream *TxParaUnit::GetParagraphStream()
{
    // Adds no reference, and is null after detach().
    return m_stream;
}
