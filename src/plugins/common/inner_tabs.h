#pragma once

#include "platform/ui/item_controls.h"
#include "usrsupport/form_dialog.h"

// For a page of a dialog that has tabs of its own, which have their items by now: the tabs around
// a content that is so many pixels wide. They need a small gap more on either side.
ui::Arrangement BehindTabs(CTabCtrl& tabs, const ui::Arrangement& content, int width);
