/*
 * Makes the one ViewNews at its first use.
 */
#include "vyn/ui/views/view_news.h"

ViewNews &ViewNews::get()
{
    static ViewNews news;
    return news;
}
