/*
 * Keeps the settings of a view as integer properties of a data record, behind an interface.
 * Getters and setters go straight to the record, so the object holds no copies that could differ
 * from it. createViewLayer builds the object, puts it under its category and hands it out.
 */
#include "vyn/model/slides/view_layers.h"

#include "vyn/model/records/hand_out.h"
#include "vyn/model/slides/slide_base_impl.h"

namespace {

class KViewBaseImpl final : public KSlideBaseImpl<IViewBase> {
    using Data = DKViewDataBase;

public:
    explicit KViewBaseImpl(KPresentation *presentation)
        : KSlideBaseImpl(presentation, createRecord<DKViewDataBase>(presentation))
    {
    }

    int getViewValue21() override { return m_data->intProperty(Data::Value21); }
    HRESULT setViewValue21(int value) override { return m_data->setIntProperty(Data::Value21, value); }
    int getViewValue22() override { return m_data->intProperty(Data::Value22); }
    HRESULT setViewValue22(int value) override { return m_data->setIntProperty(Data::Value22, value); }
    int getViewValue23() override { return m_data->intProperty(Data::Value23); }
    HRESULT setViewValue23(int value) override { return m_data->setIntProperty(Data::Value23, value); }
    int getViewValue24() override { return m_data->intProperty(Data::Value24); }
    HRESULT setViewValue24(int value) override { return m_data->setIntProperty(Data::Value24, value); }
    int getViewValue25() override { return m_data->intProperty(Data::Value25); }
    HRESULT setViewValue25(int value) override { return m_data->setIntProperty(Data::Value25, value); }
    int getViewValue26() override { return m_data->intProperty(Data::Value26); }
    HRESULT setViewValue26(int value) override { return m_data->setIntProperty(Data::Value26, value); }

private:
    // Private, so that code outside can neither delete a view directly nor put one on the stack.
    ~KViewBaseImpl() override = default;
};

}

HRESULT createViewLayer(KPresentation *document, int category, IViewBase **out)
{
    // The pointer takes over the first reference, so a view whose init fails is released on return
    // and out is left alone.
    const auto view = zbase::adoptPtr<IViewBase>(new KViewBaseImpl(document));
    // Category 0 skips init altogether and can't fail here.
    const HRESULT hr = category ? static_cast<KViewBaseImpl *>(view.get())->init(category, -1) : S_OK;
    return SUCCEEDED(hr) ? handOut(view.get(), out) : hr;
}
