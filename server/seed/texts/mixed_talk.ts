/** Conversations in English and in both languages at once; same form as the others. */
export const MIXED_TALK = `
A Quick update from Singapore: the new checkout is live for 20% of users
B 太好了，转化有变化吗
A Up {百分} so far, but it's only day one. Let's not celebrate yet 😄
B OK, keep me posted

A The build is green again. It was a flaky test around daylight saving time
B 又是时区……
A Always timezones

A Could someone review the copy for {功能}? I want it to sound friendly, not childish
B 我看了，“Oops!” 可以去掉，其他都好
A Done. Thanks!

A 海外用户问为什么要填身份证号
B They shouldn't see that field at all. Which region?
A 马来西亚
B Found it, the region flag was missing. Fix is in review

A Meeting notes are in the doc. Three action items, two of them are mine
B 第三个是我的，{时间}前给你
A Perfect, no rush

A Does anyone know why the app icon looks blurry on Pixel?
B 缺了 432 的那一档
A Ah, exporting now. Good catch!

A Lunch? There's a new ramen place near the office
B 日式拉面？算我一个
C +1, but I have a call at 1:30
A Plenty of time

A TIL: “靠谱” has no good English translation
B "Reliable" 差不多，但少了点人情味
A I'll just say “very kaopu” from now on
`;
