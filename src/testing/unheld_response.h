#pragma once

#include <gtest/gtest.h>

#include "driversupport/driver.h"
#include "remote/http_response.h"

// An answer in memory. None of it may be sent while the driver is held: a viewer that stops reading
// would keep it for as long.
class UnheldResponse : public QDHttpResponseText {
 public:
  explicit UnheldResponse(const QDDriver& driver) : driver_(driver) {}
  using QDHttpResponseText::Send;
  bool Send(const char* text, int length) override {
    EXPECT_FALSE(driver_.Locked()) << std::string_view(text, length < 0 ? strlen(text) : length);
    return QDHttpResponseText::Send(text, length);
  }

 private:
  const QDDriver& driver_;
};
