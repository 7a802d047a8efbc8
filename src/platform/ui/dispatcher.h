#pragma once

namespace ui {
// The receiver of messages between threads lives as long as the application.
void StartDispatcher();
void StopDispatcher();
}  // namespace ui
