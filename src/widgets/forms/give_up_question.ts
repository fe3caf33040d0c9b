/** Asked before what the member has changed and not saved is thrown away. */
export const giveUpQuestion = {
  title: '放弃未保存的修改？',
  message: '编辑内容尚未保存，放弃后本次修改将丢失。',
  confirmLabel: '放弃修改',
};
