#pragma once

// What documents and dialogs of this analyser count alike.
namespace eskel {

constexpr int kHarmonicOrders = 31;
constexpr int kOutputs = 2;

}  // namespace eskel
