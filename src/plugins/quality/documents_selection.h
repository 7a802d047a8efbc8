#pragma once

#include "plugins/quality/documents_rows.h"
#include "usrsupport/documents/plugin_documents.h"

// The selection of a power-quality analyser. False, with `xml` untouched, when it offers nothing.
bool CreateQualitySelection(const quality::Model& model, const SelectionRequest& request,
                            QDString& xml);
