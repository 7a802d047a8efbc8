#pragma once

// Has every device plug-in register what it knows of its models. Once, before the main window.
void InitializePlugins();
