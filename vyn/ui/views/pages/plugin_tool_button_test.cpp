/*
 * Leads one button through its life: a click before anybody listens, a click after, and its end
 * with the scope. The callback collects the events in a vector, which must outlive the button
 * because the destructor still reports.
 */
#include "vyn/ui/views/pages/plugin_tool_button.h"

#include <QPointer>
#include <QPushButton>

#include <gtest/gtest.h>

#include <vector>

TEST(PluginToolButton, tellsItsAddOnWhatHappens)
{
    QWidget desk;
    QPointer<QPushButton> anchor = new QPushButton(&desk);
    anchor->move(100, 20);
    std::vector<int> heard;
    {
        PluginToolButton button(anchor, &desk);
        anchor->click(); // nobody listens yet
        button.setButtonValues([](int, int event, void *context) { return static_cast<std::vector<int> *>(context)->push_back(event), 0; }, &heard);
        anchor->click();
        EXPECT_EQ(20, button.buttonPosition().y());
        EXPECT_GT(button.buttonPosition().x(), 100);
    }
    // The first click is missing, as no callback was set then.
    EXPECT_EQ((std::vector<int> { IKPluginToolButton::Clicked, IKPluginToolButton::Removed }), heard);
    // The QPointer became null, so the button was deleted before its parent.
    EXPECT_FALSE(anchor);
}
