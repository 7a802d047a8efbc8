#include "tablesupport/device_status_tree.h"

#include <algorithm>
#include <array>

#include "core/main_cfg.h"
#include "documentsupport/document.h"
#include "support/meridane_setup.h"
#include "support/sort_support.h"
#include "system/comm_system.h"
#include "tablesupport/driver_description.h"
#include "tablesupport/status_images.h"
#include "tools/guid.h"
#include "tools/pictures.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kGasSensorPicture = 2245;

// What the tree tells of a driver, read once: its name and state may change meanwhile. The texts
// are the driver's, which is held.
struct Node {
  explicit Node(QDDriver* driver)
      : driver(driver),
        id(driver->Id()),
        name(driver->Name()),
        type(driver->Class()),
        status(driver->Status()) {
    is_well = driver->getTreeStatusXml(further_xml);
  }

  bool HasWarning() const { return status == kStatusCommunicating && !is_well; }
  // Whether the connection above it shows an error.
  bool HasFault() const { return HasWarning() || (status & 2) != 0; }
  const char* ImageId() const { return HasWarning() ? kStatusOkWarning : StatusImageId(status); }

  QDDriver* driver;
  const wchar_t* id;
  const wchar_t* name;
  const wchar_t* type;
  int status;
  bool is_well;
  QDString further_xml;
};

struct Branch {
  Node parent;
  std::vector<Node> children;
};

bool ByName(const Node& a, const Node& b) { return QDSortSupport::LessNoSensitive(a.name, b.name); }

class Document {
 public:
  explicit Document(bool by_driver) : by_driver_(by_driver), held_(QDCommSystem::Get().Branches()) {
    for (const QDHeldDrivers& held : held_) {
      Branch& branch = branches_.emplace_back(Branch{Node(held[0]), {}});
      for (size_t i = 1; i < held.size(); ++i) branch.children.emplace_back(held[i]);
    }
  }

  std::string Write(bool with_info) {
    out_.append(kXmlDeclaration).append("<statusTree>");
    AppendElement(out_, "id", guidtoc(QDMeridaneSetup::Get().StatusTreeId()).View());
    AppendElement(out_, "type", by_driver_ ? "BYDRIVER" : "BYCONNECTION");
    GroupByType();
    if (with_info) {
      AppendDevices();
      AppendImages();
      AppendViews();
    }
    out_ += "<root>";
    by_driver_ ? AppendTreeByDriver() : AppendTreeByConnection();
    out_ += "</root></statusTree>";
    return std::move(out_);
  }

 private:
  // Within a type: of each connection its devices, then itself.
  void GroupByType() {
    for (const Branch& branch : branches_) {
      for (const Node& child : branch.children) AddToType(child);
      AddToType(branch.parent);
    }
  }
  void AddToType(const Node& node) {
    const int type = QDMeridaneSetup::DriverIndex(node.type);
    if (type >= 0) types_[type].push_back(&node);
  }

  // Calls `use(row, type, nodes)` for each type that has drivers, in order of the catalogue.
  template <typename Use>
  void ForEachType(Use use) {
    for (int row = 0; row < kDriverTypes; ++row) {
      if (types_[row].empty()) continue;
      use(row, WideToUtf8(QDMeridaneSetup::Get().DriverType(row)), types_[row]);
    }
  }

  void AppendDevices() {
    const QDDeviceNodes nodes(QDMainCfg::Get().Snapshot());
    out_ += "<devices>";
    for (const Branch& branch : branches_) {
      AppendDevice(branch.parent, nodes);
      for (const Node& child : branch.children) AppendDevice(child, nodes);
    }
    if (by_driver_) {
      ForEachType([this](int row, const std::string& type, const auto&) {
        out_ += "<device>";
        AppendElement(out_, "id", "NODE_BYDRIVER_" + type);
        AppendElement(out_, "type", "NODE_BYDRIVER_" + type);
        AppendElement(out_, "name", QDMeridaneSetup::Get().DriverName(row));
        AppendElement(out_, "imageId", "SMALL_IMAGE_" + type);
        out_ += "<visible>T</visible><enabled>T</enabled></device>";
      });
    }
    out_ += "</devices>";
  }

  void AppendDevice(const Node& node, const QDDeviceNodes& nodes) {
    out_ += "<device>";
    AppendElement(out_, "id", node.id);
    AppendElement(out_, "type", node.type);
    AppendElement(out_, "name", node.name);
    out_ += "<visible>T</visible><enabled>T</enabled><info>";
    AppendDriverDescription(out_, node.type, nodes.Find(node.id));
    AppendElement(out_, "imageId", "LARGE_IMAGE_" + WideToUtf8(node.type));
    out_ += "</info></device>";
    QDString further_devices;
    if (node.driver->getTreeStatusInfoXml(further_devices)) out_ += further_devices.View();
  }

  void AppendImages() {
    const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
    AppendStatusImages(out_);
    AppendImage(out_, "LARGE_IMAGE_CO_SENSOR", kGasSensorPicture);
    ForEachType([&](int row, const std::string& type, const auto&) {
      AppendImage(out_, "LARGE_IMAGE_" + type, setup.DriverImage(row, true));
      if (by_driver_) AppendImage(out_, "SMALL_IMAGE_" + type, setup.DriverImage(row, false));
    });
  }

  void AppendViews() {
    constexpr struct {
      const char* id;
      int text;
      int picture;
    } kViews[] = {{"BYCONNECTION", 34077_text, 1578}, {"BYDRIVER", 34078_text, 1579}};
    out_ += "<views>";
    for (const auto& view : kViews) {
      out_.append("<view><id>").append(view.id).append("</id><text>");
      AppendTextId(out_, view.text);
      out_ += "</text>";
      QDString image;
      if (EncodedBmpImage(image, view.picture)) AppendElement(out_, "image64", image.View());
      out_ += "</view>";
    }
    out_ += "</views>";
  }

  void AppendTreeByDriver() {
    ForEachType([this](int, const std::string& type, const std::vector<const Node*>& nodes) {
      out_ += "<device>";
      AppendElement(out_, "id", "NODE_BYDRIVER_" + type);
      AppendElement(out_, "imageId", "SMALL_IMAGE_" + type);
      for (const Node* node : nodes) AppendLeaf(*node);
      out_ += "</device>";
    });
  }

  void AppendTreeByConnection() {
    // Nobody needs the order of loading any more.
    std::stable_sort(branches_.begin(), branches_.end(),
                     [](const Branch& a, const Branch& b) { return ByName(a.parent, b.parent); });
    for (Branch& branch : branches_) {
      std::vector<Node>& children = branch.children;
      std::stable_sort(children.begin(), children.end(), &ByName);
      out_ += "<device>";
      AppendElement(out_, "id", branch.parent.id);
      for (const Node& child : children) AppendLeaf(child);
      const bool has_fault =
          branch.parent.status == kStatusCommunicating &&
          std::any_of(children.begin(), children.end(), [](const Node& n) { return n.HasFault(); });
      AppendElement(out_, "imageId",
                    has_fault ? kStatusOkError : StatusImageId(branch.parent.status));
      out_ += "</device>";
    }
  }

  void AppendLeaf(const Node& node) {
    out_ += "<device>";
    AppendElement(out_, "id", node.id);
    AppendElement(out_, "imageId", node.ImageId());
    out_.append(node.further_xml.View()).append("</device>");
  }

  const bool by_driver_;
  const std::vector<QDHeldDrivers> held_;
  std::vector<Branch> branches_;  // in order of loading
  std::vector<std::vector<const Node*>> types_ =
      std::vector<std::vector<const Node*>>(kDriverTypes);
  std::string out_;
};

}  // namespace

bool QDXmlCreatorDeviceStatusTree::Setup(uint32_t parts, uint32_t tree_type) {
  parts_ = parts;
  tree_type_ = tree_type;
  return true;
}

bool QDXmlCreatorDeviceStatusTree::CreateXmlCode(const QDHttpRequest& request,
                                                 QDHttpResponse& response) {
  // The drivers are let go before the text is sent: the viewer may stop reading.
  const std::string xml = Document(tree_type_ == kByDriver).Write(parts_ & kPartInfo);
  SendDocument(request, response, xml);
  return true;
}
