import styles from './login_page.module.css';

/** Over plain http the browser keeps no secrets, and lends neither its clipboard nor its microphone. */
export function InsecureNotice({ zh }: { zh: boolean }) {
  return (
    <p className={styles.notice} data-testid="login-insecure">
      {zh
        ? '这个地址不是 https：刷新后要重新登录，也不能复制和录音。'
        : 'This address isn’t https: reloading signs you out, and copying and recording don’t work.'}
    </p>
  );
}
