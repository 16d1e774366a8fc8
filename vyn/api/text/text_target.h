#pragma once
// The piece of text behind ranges, fonts and paragraph formats, and the one way to read and change it.
#include "core/layer/model.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/text_stream.h"
#include "vyn/api/framework/api_call.h"

/// Follows the text while it is edited. Answers E_FAIL once its frame has left the document.
class TextTarget {
public:
    TextTarget() = default;
    explicit TextTarget(IKTextRange *range)
        : m_range(range)
        , m_frame(range->GetTextStream()->GetTextFrame())
    {
    }

    IKDocument *document() const { return m_frame.get() ? documentOf(m_frame.get()) : nullptr; }
    bool isAlive() const { return document() != nullptr; }
    IKTextRange *range() const { return m_range.get(); }
    drawing::AbstractTextFrame *frame() const { return static_cast<drawing::AbstractTextFrame *>(m_frame.get()); }
    AbstractTextStream *stream() const { return frame()->textstream(); }

    int start() const
    {
        int end = 0;
        return std::min(m_range->GetPos(&end), end);
    }
    int length() const
    {
        int end = 0;
        const int start = m_range->GetPos(&end);
        return std::abs(end - start);
    }
    /// Without the paragraph mark that ends every text.
    QString text() const;

    /// edit: HRESULT (), inside one undo step. The text is fitted anew after it.
    template <class Edit, class... Arguments>
    HRESULT change(IKCoreObject *self, const char *object, const char *method, Edit &&edit, const Arguments &...arguments)
    {
        return apiCall(
            self, document(), object, method,
            [&] {
                if (stream()->isEditLocked())
                    return E_ACCESSDENIED;
                const HRESULT hr = edit();
                if (drawing::AbstractTextframeVisual *visual = SUCCEEDED(hr) ? frame()->textVisual() : nullptr)
                    visual->autoFit(0);
                return hr;
            },
            arguments...);
    }

private:
    zbase::tv_stdptr<IKTextRange> m_range;
    ObjectRef<AbstractModel> m_frame;
};
