#include "testing/simulated_morvath.h"

#include <ctime>
#include <numeric>
#include <utility>

#include "platform/system/time/time.h"

// Written from the protocol's description, sharing nothing with the driver.

namespace {

constexpr int kData = 5, kConfirmed = 7, kFinished = 10, kUnknownType = 14, kNoData = 18;

void Append(Bytes& bytes, std::initializer_list<int> more) {
  for (int byte : more) bytes.push_back(static_cast<uint8_t>(byte));
}

void AppendNumber(Bytes& bytes, uint32_t number) {
  for (int i = 0; i < 4; ++i) bytes.push_back(static_cast<uint8_t>(number >> 8 * i));
}

void AppendTag(Bytes& bytes, int64_t utc) {
  static const auto zone = TimeZone::Load("CET-1CEST,M3.5.0,M10.5.0/3");
  const time_t local = zone->ToLocal(utc);
  tm t;
  gmtime_r(&local, &t);
  Append(bytes, {t.tm_min, t.tm_hour | (local - utc == 7200 ? 0x80 : 0),
                 t.tm_mday | ((t.tm_wday + 6) % 7 + 1) << 5, t.tm_mon + 1, t.tm_year - 100});
}

int64_t TimeOf(const uint8_t* tag) {
  tm t = {};
  t.tm_min = tag[0];
  t.tm_hour = tag[1] & 0x1F;
  t.tm_mday = tag[2] & 0x1F;
  t.tm_mon = tag[3] - 1;
  t.tm_year = tag[4] + 100;
  return timegm(&t) - (tag[1] & 0x80 ? 7200 : 3600);
}

Bytes Frame(int function, int address, const Bytes& asdu = {}) {
  Bytes content;
  Append(content, {function, address, address >> 8});
  content.insert(content.end(), asdu.begin(), asdu.end());
  const int length = static_cast<int>(content.size());
  Bytes frame;
  asdu.empty() ? Append(frame, {0x10}) : Append(frame, {0x68, length, length, 0x68});
  frame.insert(frame.end(), content.begin(), content.end());
  Append(frame, {std::accumulate(content.begin(), content.end(), 0), 0x16});
  return frame;
}

}  // namespace

SimulatedMorvath::SimulatedMorvath(int station) : SimulatedUnit(0), modbus(station) {
  SetModel(388, 22);
}

void SimulatedMorvath::SetModel(int model, int firmware) {
  modbus.Set(SimulatedModbusUnit::kInputRegisters, 768, model * 1'000'000 / 0x10000 + 1);
  modbus.Set(SimulatedModbusUnit::kInputRegisters, 769, firmware);
}

int64_t SimulatedMorvath::Now() const { return state_.now ? state_.now : time(nullptr); }

Bytes SimulatedMorvath::Answer(const Bytes& frame) {
  const std::lock_guard lock(state_mutex_);
  const bool fixed = frame.size() == 6 && frame[0] == 0x10;
  if (fixed || (frame.size() > 14 && frame[0] == 0x68 && frame[3] == 0x68)) {
    const size_t at = fixed ? 1 : 4;
    if ((frame[at + 1] | frame[at + 2] << 8) != state_.link_address) return {};
    // The same frame count bit asks for the last reply again.
    if (frame[at] != std::exchange(last_control_, frame[at]) || !state_.in_session) {
      last_reply_ = AnswerLink(frame[at], Bytes(&frame[at + 3], &frame[frame.size() - 2]));
    }
    return state_.loses && state_.loses(last_reply_) ? Bytes() : last_reply_;
  }
  Bytes received = frame;
  const auto request = kModbusRtu.Take(received);
  if (!request || request->station != modbus.Station()) return {};
  state_.requests.push_back(request->body);
  return kModbusRtu.Wrap(*request, request->station, modbus.Answer(request->body));
}

Bytes SimulatedMorvath::AnswerLink(int control, const Bytes& asdu) {
  constexpr int kAccepted = 0, kUserData = 8, kNothingQueued = 9;
  if ((control & 0x0F) != 11) {
    queue_.clear();
    if (!asdu.empty()) Serve(asdu);
    return Frame(kAccepted, state_.link_address);
  }
  if (queue_.empty()) return Frame(kNothingQueued, state_.link_address);
  const Bytes answer = std::move(queue_.front());
  queue_.pop_front();
  return Frame(kUserData, state_.link_address, answer);
}

void SimulatedMorvath::Queue(int type, int count, int cause, int address, const Bytes& data) {
  Bytes& asdu = queue_.emplace_back();
  Append(asdu, {type, count, cause, state_.measure_point, state_.measure_point >> 8, address});
  asdu.insert(asdu.end(), data.begin(), data.end());
  if (cause == kData && state_.spoil) state_.spoil(asdu);
}

void SimulatedMorvath::QueueAnswers(const Bytes& asdu, int type,
                                    const std::vector<Bytes>& answers) {
  Queue(asdu[0], 0, answers.empty() ? kNoData : kConfirmed, asdu[5]);
  for (const Bytes& answer : answers) Queue(type, 1, kData, asdu[5], answer);
  if (!answers.empty()) Queue(asdu[0], 0, kFinished, asdu[5]);
}

void SimulatedMorvath::Serve(const Bytes& asdu) {
  const int type = asdu[0];
  state_.types.push_back(type);
  if (type == 183) {
    state_.last_key = asdu[6] | asdu[7] << 8 | asdu[8] << 16 | static_cast<uint32_t>(asdu[9]) << 24;
    state_.in_session =
        state_.last_key == state_.key && (asdu[3] | asdu[4] << 8) == state_.measure_point;
  }
  const bool refuses = (type == 189 && !state_.curve_in_blocks) ||
                       ((type == 189 || type == 190) && state_.refuses_curve);
  if (!state_.in_session || refuses) {
    return Queue(type, 0, kUnknownType, 0);
  }
  if (type == 183 || type == 187) {
    state_.in_session = type == 183;
    Queue(type, 0, kConfirmed, 0);
  } else if (type == 141) {
    Bytes configuration(246);
    configuration[59] = static_cast<uint8_t>(state_.period_minutes);
    Queue(142, 1, kData, 0, configuration);
  } else if (type == 185) {
    Queue(131, 1, kData, 0, state_.daylight_dates);
  } else if (type == 144) {
    const Bytes& objects = state_.contracted_powers[asdu[5] - 133];
    Queue(145, static_cast<int>(objects.size() / 5), kData, asdu[5], objects);
  } else {
    state_.last_window.assign(asdu.end() - 10, asdu.end());
    type == 134 ? ServeClosures(asdu) : ServeCurve(asdu);
  }
}

void SimulatedMorvath::ServeCurve(const Bytes& asdu) {
  const bool blocks = asdu[0] == 189;
  const int64_t step = 60 * state_.period_minutes;
  const int64_t from = std::max(TimeOf(&state_.last_window[0]), state_.curve_from + 1);
  const int64_t to = std::min(TimeOf(&state_.last_window[5]), Now());
  std::vector<Bytes> answers;
  int count = 0;
  for (int64_t end = (from + step - 1) / step * step; end <= to; end += step, ++count) {
    if (!blocks || count % 5 == 0) answers.push_back(blocks ? Bytes{9} : Bytes{});
    for (int i = 0; i < 8; ++i) {
      if (!blocks) Append(answers.back(), {i + 1});
      AppendNumber(answers.back(), static_cast<uint32_t>((end - state_.curve_from) / 60 * (i + 1)));
      Append(answers.back(), {i});
    }
    AppendTag(answers.back(), end);
  }
  QueueAnswers(asdu, blocks ? 140 : 8, answers);
}

void SimulatedMorvath::ServeClosures(const Bytes& asdu) {
  const int64_t from = TimeOf(&state_.last_window[0]);
  const int64_t to = std::min(TimeOf(&state_.last_window[5]), Now());
  std::vector<Bytes> answers;
  for (const Closure& closure : state_.closures) {
    if (closure.contract != asdu[5] - 133 || closure.end < from || closure.end > to) continue;
    Bytes& answer = answers.emplace_back();
    Append(answer, {20 + closure.tariff});
    uint32_t value = closure.first_value;
    int quality = 1;
    // n a number, q a quality, t the time of the maximum demand.
    for (char field : std::string("nnqnnqnnqnqnqntqnq")) {
      if (field == 'n') AppendNumber(answer, value++);
      if (field == 'q') Append(answer, {quality++});
      if (field == 't') AppendTag(answer, closure.end - 3600);
    }
    AppendTag(answer, closure.begin);
    AppendTag(answer, closure.end);
  }
  QueueAnswers(asdu, 136, answers);
}
