#include "usrsupport/documents/device_screen.h"

#include "tools/guid.h"
#include "tools/pictures.h"
#include "tools/texts/text_id.h"
#include "xmlsupport/button_controls.h"

using namespace screen;

bool QDDeviceScreen::CreateXmlCode(QDString& xml, const QDWString& type) {
  const bool analog = forms_ == kTextOrAnalog && IsAnalog(type);
  const Piece view = IsStarting() ? CreateStartingView()
                     : analog     ? CreateAnalogView()
                                  : CreateTextView();
  WriteDocument(xml, "varsViewer", [&](QDScreenWriter& out) {
    if (forms_ != kNoType) out.Word("type", analog ? "ANALOG" : "TEXT");
    for (const auto& [id, encoded] : pictures_) {
      const auto image = out.Open("image");
      out.Text("imageId", id);
      out.Word("image64", encoded.View());
    }
    WriteOutermost(out, view);
  });
  return true;
}

QDWString QDDeviceScreen::EmbedPicture(int number) {
  QDString encoded;
  GUID id;
  if (!EncodedBmpImage(encoded, number) || !NewGUID(&id)) return {};
  return pictures_.emplace_back(guidtow(id), encoded).first;
}

bool QDDeviceScreen::IsAnalog(const QDWString& type) const {
  if (type == L"ANALOG" || type == L"TEXT") return type == L"ANALOG";
  return view_setup_ && view_setup_->Value(L"Representation") == L"Analog";
}

Piece QDDeviceScreen::CreateStartingView() {
  return PaddedAcross(Vertical{kGap, {kLabelLine, StatusRow()}, 100});
}

Piece QDDeviceScreen::StatusRow() { return PaddedAcross(QDDriverControlStatus()); }

Piece QDDeviceScreen::ResetButton() const { return ResetButton(182_text); }

Piece QDDeviceScreen::ResetButton(int text) const {
  constexpr int kResetPicture = 102;
  QDDriverControlResetMaxMin reset;
  reset.device = driver_.Name();
  reset.picture = kResetPicture;
  reset.text = TextId(text);
  return reset;
}

Piece QDDeviceScreen::ResetRow() const { return Horizontal{kGap, {50, ResetButton()}, 50}; }

Piece QDDeviceScreen::BigValueBox(QDText title, const FoundVariable& variable) const {
  const Piece number = PaddedAcross(Value(variable, {}, SansSerif(kBold, kCenter)));
  return Box(std::move(title), Vertical{50, {kLabelLine, number}, 50});
}
