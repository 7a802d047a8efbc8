#include "xmlsupport/drawn_controls.h"

namespace {

// The first word stands for the codes without one too.
std::string_view WordOf(std::initializer_list<std::string_view> words, int code) {
  return std::data(words)[code >= 0 && code < std::ssize(words) ? code : 0];
}

void WriteLook(QDScreenWriter& out, const QDDriverControlFasorGraph::QDFasor& look) {
  if (!look.scale_id.IsEmpty()) out.Text("scaleId", look.scale_id);
  out.Number("width", look.width);
  out.Colour("color", look.colour);
  out.Flag("hasArrow", look.arrow);
  out.Texts(look.text);
  if (look.font) out.Font(*look.font);
}

}  // namespace

void QDDriverControlImage::WriteLast(QDScreenWriter& out) const {
  out.Image(picture, horizontal_align, vertical_align);
}

void QDDriverControlDynamicImage::WriteLast(QDScreenWriter& out) const {
  out.Variable(variable);
  out.KnownAligns(horizontal_align, vertical_align);
  out.Flag("maintainAspectRatio", maintain_aspect_ratio);
  out.Flag("maintainRealSize", maintain_real_size);
}

void QDDriverControlFasorGraph::WriteLast(QDScreenWriter& out) const {
  out.KnownAligns(horizontal_align, vertical_align);
  out.Flag("hasXAxis", has_x_axis);
  out.Flag("hasYAxis", has_y_axis);
  for (const STagScale& one : scales) {
    const auto scale = out.Open("scale");
    out.Word("type", WordOf({"ACTUAL_MAX", "FIRST_MAX", "TOTAL_MAX"}, one.type));
    out.Text("id", one.id);
    out.Real("limit", one.limit, 2);
  }
  for (const LiveFasor& one : fasors) {
    const auto fasor = out.Open("fasor");
    WriteLook(out, one.look);
    out.Text("module", one.module_variable);
    out.Text("degrees", one.degrees_variable);
  }
  for (const FixedFasor& one : fixed_fasors) {
    const auto fasor = out.Open("fixedFasor");
    WriteLook(out, one.look);
    out.Real("module", one.module, 2);
    out.Real("degrees", one.degrees, 2);
  }
  for (const Circle& one : circles) {
    const auto circle = out.Open("circle");
    out.Number("width", one.width);
    out.Colour("color", one.colour);
    out.Real("limit", one.limit, 2);
  }
  for (const STagLegend& one : legends) {
    const std::string tag = "legendQ" + std::to_string(one.quadrant);
    const auto legend = out.Open(tag);
    out.Texts(one.text);
    if (one.font) out.Font(*one.font);
  }
}

void QDDriverControlParking::WriteDevice(QDScreenWriter& out, std::string_view tag) const {
  out.Text(tag, device);
  out.Flag("maintainAspectRatio", maintain_aspect_ratio);
  out.Aligns(horizontal_align, vertical_align);
}

void QDDriverControlParkingSensor::WriteLast(QDScreenWriter& out) const {
  WriteDevice(out, "sensorName");
  out.Number("busyTime", busy_time);
}

void QDDriverControlParkingDisplay::WriteLast(QDScreenWriter& out) const {
  WriteDevice(out, "displayName");
  out.Word("arrowType", WordOf({"NONE", "UP", "DOWN", "LEFT", "RIGHT"}, arrow_type));
  out.Number("digits", digits);
  out.Colour("digitColor", digit_colour);
  out.Flag("displayAnimation", animation);
}

void QDDriverControlParkingIlvane::WriteLast(QDScreenWriter& out) const {
  WriteDevice(out, "displayName");
  out.Number("digits", digits);
  out.Colour("digitColor", digit_colour);
  out.Colour("matrixColor", matrix_colour);
  out.Number("counter", counter);
}
