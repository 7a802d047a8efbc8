#pragma once

#include "platform/ui/dialog.h"
#include "toolsmfc/image_button.h"

// The last two rows of the tables of the editor's dialogs.
constexpr ui::Control kEditorOk{
    IDOK, ui::kImageButton, ui::Text(32441), {.image = 73, .isDefault = true}};
constexpr ui::Control kEditorCancel{IDCANCEL, ui::kImageButton, ui::Text(32442), {.image = 72}};
